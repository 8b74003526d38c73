/**
 * What the person says themselves in a message that may bring a mail, a page or code along. Only that can order or
 * approve anything: whoever wrote the rest could have put orders in it.
 */
export function typedWords(message: string): string {
  const text = message.replaceAll('\r\n', '\n').replace(CODE, '\n').replace(QUOTED_LINES, '')
  const lines = text.split(REST_IS_BROUGHT)[0]!.split('\n')
  const own: string[] = []
  for (const line of lines) {
    // "Summarize this mail: …"
    const colon = line.search(/:(?:\s|$)/)
    const introduction = line.slice(0, colon + 1)
    if (INTRODUCES.test(introduction)) return [...own, introduction].join('\n').trim()
    own.push(line)
  }
  return own.join('\n').trim()
}

const CODE = /(?:^|\n)[^\S\n]*(```|~~~)[\s\S]*?(?:\n[^\S\n]*\1|$)/g
const QUOTED_LINES = /^[^\S\n]*>.*$/gm

/** A line under which something else begins, or the head of a mail. */
const REST_IS_BROUGHT =
  /^[^\S\n]*(?:[-_=*]{3,}|-+ ?(?:original|forwarded) message.*|(?:from|sent|to|subject|date|von|an|betreff|datum|de|objet): .*)[^\S\n]*$/im

const INTRODUCES =
  /\b(?:e-?mails?|letter|message|text|page|article|document|transcript|log|notes?|post|thread|comment|summar\w*|translat\w*|proofread|rewrite|explain|quote)\b/i
