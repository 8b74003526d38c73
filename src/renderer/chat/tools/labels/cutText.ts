/** How long texts fit into one line. The ellipsis counts within the bound. */
import { collapseSpaces } from '../../../../lib/base/text/plainText'

/** Keeps the end: of a path, that is the file. */
export const short = (text: string, longest = 40): string =>
  text.length > longest ? `…${text.slice(1 - longest)}` : text

/** Keeps the start, on one line. */
export function shortHead(text: string, longest = 60): string {
  const line = collapseSpaces(text)
  return line.length > longest ? `${line.slice(0, longest - 1)}…` : line
}

export const prettyName = (name: string): string => name.replace(/[_-]+/g, ' ').trim()
