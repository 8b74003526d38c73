/** Code inside a reply: its text is shown as it is, and nothing in it is meant for the chat. */

const FENCED = '^[ \\t]*(?:```|~~~)[^\\n]*\\n[\\s\\S]*?(?:^[ \\t]*(?:```|~~~)[`~]*[ \\t]*$|(?![\\s\\S]))'
const ANY_CODE = new RegExp(`${FENCED}|\`[^\`\\n]+\``, 'gm')

/** Where code begins and ends, inside lines too. An open block reaches to the end. */
export const codeRanges = (text: string): [from: number, to: number][] =>
  Array.from(text.matchAll(ANY_CODE), ({ index, 0: code }) => [index, index + code.length])
