/** How long texts fit into one line. The ellipsis counts within the bound. */
import { collapseSpaces, cutText } from '../../../../lib/base/text/plainText'

/** What a cut through an emoji leaves at the start. */
const HALF_LETTER = /^[\udc00-\udfff]/

/** Keeps the end: of a path, that is the file. */
export const short = (text: string, longest = 40): string =>
  text.length > longest ? `…${text.slice(1 - longest).replace(HALF_LETTER, '')}` : text

/** Keeps the start, on one line. As `oneLine`, but the cut may follow a blank. */
export function shortHead(text: string, longest = 60): string {
  const line = collapseSpaces(text)
  return line.length > longest ? `${cutText(line, longest - 1)}…` : line
}

export const prettyName = (name: string): string => name.replace(/[_-]+/g, ' ').trim()
