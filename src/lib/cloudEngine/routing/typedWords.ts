/**
 * What the person says themselves in a message that may bring a mail, a page or code along. Only that can order or
 * approve anything: whoever wrote the rest could have put orders in it. Where it can't be told, the engine rather asks
 * once too often.
 */
export function typedWords(message: string): string {
  const text = message
    .replaceAll('\r\n', '\n')
    .replace(CODE, '\n')
    .replace(QUOTED_LINES, '')
    .replace(QUOTED_WORDS, '')
    .trim()
  const lines = text.split(REST_IS_BROUGHT)[0]!.split('\n')
  const own: string[] = []
  for (const [index, line] of lines.entries()) {
    // "Summarize this mail: …"
    const colon = line.search(/:(?:\s|$)/)
    const introduction = line.slice(0, colon + 1)
    if (INTRODUCES.test(introduction)) return [...own, introduction].join('\n').trim()
    own.push(line)
    // "What does he want?" above a pasted mail.
    const [below, next = ''] = lines.slice(index + 1, index + 3)
    if (below?.trim() === '' && asksAboutText(line) && !GOES_ON.test(next)) break
  }
  return own.join('\n').trim()
}

const CODE = /(?:^|\n)[^\S\n]*(```|~~~)[\s\S]*?(?:\n[^\S\n]*\1|$)/g
const QUOTED_LINES = /^[^\S\n]*>.*$/gm
const QUOTED_WORDS = /"[^"]*"|“[^“”]*”|„[^„“”]*[“”]|«[^«»]*»/g

/** A line under which something else begins, or the head of a mail: its fields, or a greeting below the first line. */
const REST_IS_BROUGHT =
  /^[^\S\n]*(?:[-_=*]{3,}|-+ ?(?:original|forwarded) message.*|(?:from|sent|to|subject|date|von|an|betreff|datum|de|objet): .*)[^\S\n]*$|\n[^\S\n]*(?:hi|hello|hey|dear|hallo|liebe[rs]?|bonjour|hola|ciao) [^\n,:!.?]{1,40}[,:!]/im

const INTRODUCES =
  /\b(?:e-?mails?|letter|message|text|page|article|document|transcript|log|notes?|post|thread|comment|summar\w*|translat\w*|proofread|rewrite|explain|quote|wrote|writes|said|says|sent|came|got|received)\b/i

/** "Translate this", "What does he want?", or hardly more than "tl;dr". */
const ASKS_ABOUT_TEXT = new RegExp(
  [
    String.raw`\b(?:summar|translat|proofread|rewrite|rephrase|explain|reply|answer|read)\w*\b.*\b(?:this|these|following|below|e?-?mail|message|letter|text)\b`,
    String.raw`^\W*(?:tl;?dr|(?:summar|translat|proofread|rewrite|explain)\w*(?: \w+){0,3})\W*$`,
    String.raw`\bwhat (?:do|does|did)\b.*\b(?:want|mean|say|ask|need|write)\b`,
    String.raw`\b(?:is|are|was|what's) (?:this|that|these|it)\b`,
  ].join('|'),
  'i',
)

const LONGEST_QUESTION = 400
const asksAboutText = (line: string) => line.length <= LONGEST_QUESTION && ASKS_ABOUT_TEXT.test(line)

/** "Explain the bug", and in the next paragraph "Then fix it". */
const GOES_ON = /^\s*(?:and|then|also|after|afterwards|next|finally)\b/i
