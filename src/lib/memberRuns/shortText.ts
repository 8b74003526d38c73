import { collapseSpaces, cutText } from '../base/text/plainText'

/** On one line. A longer text keeps one character less than the limit, and three dots. */
export function compact(value: unknown, limit: number): string {
  const line = collapseSpaces(String(value ?? ''))
  return line.length > limit ? `${cutText(line, limit - 1)}...` : line
}
