// What the stand-in for the model says unless a test tells it otherwise. It goes by a few words.

export function kindOf({ prime, max_tokens, messages }) {
  const asked = messages.at(-1).content
  if (prime || max_tokens === 1) return 'prime'
  if (asked.endsWith('</message>'))
    return messages[0].content.includes('PRIVATE or OK') ? 'private' : 'intent'
  if (/^Owner: .*\nDraft: /s.test(asked)) return 'reason'
  if (/^Owner: .*\nSentence: /s.test(asked)) return 'verify'
  if (/\n\(emails .*\)$/.test(asked)) return 'plan'
  return asked.startsWith('Now the body of my reply') ? 'body' : 'answer'
}

export function usualReply(kind, messages) {
  const asked = messages.at(-1).content
  const said = /<message>\n(.*)\n<\/message>/s.exec(asked)?.[1] ?? ''
  const isRefusal = /\b(decline|no)\b/i.test(/My request: (".*")/.exec(asked)?.[1] ?? '')
  return {
    prime: () => '',
    private: () => (/doctor|dentist|\btax|debt|divorce/i.test(said) ? 'PRIVATE' : 'OK'),
    intent() {
      const target = /^open (.+)/i.exec(said)?.[1]
      if (target) return `OPEN | ${target}`
      return /^(reply|tell|write|decline|thank)\b/i.test(said) ? 'WRITE' : 'ASK'
    },
    plan: () => `DRAFT ${/\(emails (\d+)/.exec(asked)?.[1] ?? 1} | answer as asked\n`,
    body: () =>
      isRefusal
        ? "Thank you for asking, but I can't make it. My week is already full."
        : 'That works for me. Thank you for arranging it.',
    reason: () => (asked.includes('(2) My week is already full.') ? 'ADDED 2' : 'NONE'),
    verify: () => 'NO',
    answer() {
      const newest = /^- Newest email .*?: (.*)\. Any question/m.exec(messages[0].content)?.[1]
      if (!/mail|inbox/i.test(asked))
        return 'I am here, on your Mac. Ask about your mail, or have me draft a reply.'
      return newest ? `Your newest email is from ${newest}.` : 'The inbox has not synced here yet.'
    },
  }[kind]()
}
