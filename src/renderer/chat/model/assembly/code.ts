/** Code inside a reply: its text is shown as it is, and nothing in it is meant for the chat. */

const FENCED = '^[ \\t]*(?:```|~~~)[^\\n]*\\n[\\s\\S]*?(?:^[ \\t]*(?:```|~~~)[`~]*[ \\t]*$|(?![\\s\\S]))'
const FENCED_CODE = new RegExp(`(${FENCED})`, 'm')
const ANY_CODE = new RegExp(`${FENCED}|\`[^\`\\n]+\``, 'gm')

/** The text in pieces: prose at even places, whole blocks of code between them. An open block reaches to the end. */
export const splitCode = (text: string): string[] => text.split(FENCED_CODE)

/** Where code begins and ends, inside lines too. */
export const codeRanges = (text: string): [from: number, to: number][] =>
  Array.from(text.matchAll(ANY_CODE), ({ index, 0: code }) => [index, index + code.length])
