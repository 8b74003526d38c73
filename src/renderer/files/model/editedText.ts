/** A text area knows only line feeds, and shows a byte-order mark as a letter that nobody sees. */
import { sharedEnds } from '../../../lib/base/lists'

const BYTE_ORDER_MARK = '\ufeff'

export const shownText = (text: string): string =>
  withLineFeeds(text.startsWith(BYTE_ORDER_MARK) ? text.slice(1) : text)

/** What the person has made of the shown text, with the mark and the line ends of the text before. */
export function editedText(before: string, typed: string): string {
  const mark = before.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  const old = before.slice(mark.length).split(/(?<=\n|\r(?!\n))/)
  const lines = typed.split(/(?<=\n)/)
  const { start, end } = sharedEnds(old, lines, (one, other) => withLineFeeds(one) === other)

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
