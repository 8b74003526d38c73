const LONGEST_QUESTION = 240

const STATUS_QUESTIONS = [
  /^(?:who are you|what are you|what do you do)$/,
  /^(?:what's|whats|what is) the status$/,
  /^(?:what's|what is) your (?:role|mission|goal|status)$/,
  /^what (?:are your goals|are you working on|are you doing|have you been working on)$/,
  /^(?:how's|how is) your (?:work|progress)$/,
  /^(?:your |current )?status$/,
  /^(?:give me your|show me your|what is your current) (?:status|progress)$/,
]

/** Tells a short question of who Claude is or how it is getting on from work. Takes the person's own words. */
export function claudeChatLane(message: unknown): 'local-status' | 'work' {
  if (typeof message !== 'string' || message.length > LONGEST_QUESTION || /[\r\n;]/.test(message))
    return 'work'
  const question = message
    .trim()
    .toLowerCase()
    .replaceAll('’', "'")
    .replace(/[?!.]+$/, '')
    .trim()
    .replace(/\s+/g, ' ')
  return STATUS_QUESTIONS.some(pattern => pattern.test(question)) ? 'local-status' : 'work'
}
