/** The two ways in which a tick keeps texts short. */

/** On one line. A longer text keeps one character less than the limit, and three dots. */
export function compact(value: unknown, limit: number): string {
  const line = String(value ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  return line.length > limit ? `${line.slice(0, limit - 1)}...` : line
}

/** As it stands, with a last line that tells of the cut. */
export const truncate = (text: string, limit: number): string =>
  text.length > limit ? `${text.slice(0, limit)}\n...[truncated]` : text
