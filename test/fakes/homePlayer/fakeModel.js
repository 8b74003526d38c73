// What the stand-in for the model says unless a test tells it otherwise. It goes by a few words.

export function kindOf({ prime, max_tokens, messages }) {
  const asked = messages.at(-1).content
  if (prime || max_tokens === 1) return 'prime'
  if (asked.startsWith('{"said":')) return 'card'
  if (messages[0].content.includes('this private idea')) return 'musing'
  if (asked.startsWith('Write a bounded text draft')) return 'draft'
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
    card: () => JSON.stringify(cardFor(JSON.parse(asked))),
    musing: () => 'Try the smallest version first, for one week, and note what surprises you.',
    draft: () =>
      `${/^Task: (.*)/m.exec(asked)[1]}\n\nThank you for being with us. Write any time: we answer within a day.`,
    answer() {
      const newest = /^- Newest email .*?: (.*)\. Any question/m.exec(messages[0].content)?.[1]
      if (!/mail|inbox/i.test(asked))
        return 'I am here, on your Mac. Ask about your mail, or have me draft a reply.'
      return newest ? `Your newest email is from ${newest}.` : 'The inbox has not synced here yet.'
    },
  }[kind]()
}

function cardFor({ said, earlier }) {
  const words = said.match(/\p{L}{5,}/gu) ?? []
  return {
    sentence: said,
    shape: ['flow', 'loop', 'tree', 'target', 'contrast', 'stack'][words.length % 6],
    labels: words.map(word => word[0].toUpperCase() + word.slice(1)),
    thinking: { move: 'reframe', note: 'You turned a chore into a question.', links: [earlier[0]?.id] },
    confidence: 0.6,
  }
}
