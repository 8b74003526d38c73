/** A text area knows only line feeds, and shows a byte-order mark as a letter that nobody sees. */

const BYTE_ORDER_MARK = '\ufeff'

export const shownText = (text: string): string =>
  withLineFeeds(text.startsWith(BYTE_ORDER_MARK) ? text.slice(1) : text)

/** What the person has made of the shown text, with the mark and the line ends of the text before. */
export function editedText(before: string, typed: string): string {
  const mark = before.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  const old = before.slice(mark.length).split(/(?<=\n|\r(?!\n))/)
  const lines = typed.split(/(?<=\n)/)
  const isSame = (one: string | undefined, other: string | undefined) =>
    one !== undefined && other !== undefined && withLineFeeds(one) === other

  let start = 0
  while (isSame(old[start], lines[start])) start++
  let end = 0
  const most = Math.min(old.length, lines.length) - start
  while (end < most && isSame(old.at(-1 - end), lines.at(-1 - end))) end++

  let lineEnd = lineEndOf(old[start - 1]) ?? lineEndOf(old[0]) ?? '\n'
  const changed = lines.slice(start, lines.length - end).map((line, index) => {
    lineEnd = lineEndOf(old[start + index]) ?? lineEnd
    return line.replace('\n', lineEnd)
  })
  const text = [mark, ...old.slice(0, start), ...changed, ...old.slice(old.length - end)].join('')
  // An old return and a new line feed beside it would be one line end.
  return shownText(text) === typed ? text : mark + typed
}

const withLineFeeds = (text: string) => text.replace(/\r\n?/g, '\n')
const lineEndOf = (line = '') => /\r\n?$|\n$/.exec(line)?.[0]
