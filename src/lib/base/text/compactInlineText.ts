import { collapseSpaces } from './plainText'

/** On one line, and at most this long with the dots that mark a cut. */
export function compactInlineText(text: string, longest = 80): string {
  const line = collapseSpaces(text)
  return line.length > longest ? `${line.slice(0, longest - 3)}...` : line
}
