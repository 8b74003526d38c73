/** Texts from terminals and engines as single lines of bounded length. */

const COLOUR_CODE = /\u001b\[[\d;]*m/g

export const withoutColourCodes = (text: string): string => text.replace(COLOUR_CODE, '')

/** Without colour codes, code blocks and the marks of markdown. */
export const compactPlainText = (value: unknown, limit = 360): string =>
  oneLine(
    withoutColourCodes(String(value ?? ''))
      .replace(/```[\s\S]*?```/g, ' ')
      .replace(/[`*_#>]/g, ''),
    limit,
  )

/** At most `limit` characters, with the "…" that marks a cut. */
export function oneLine(text: string, limit: number): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length > limit ? `${line.slice(0, limit - 1).trimEnd()}…` : line
}

/** At most `limit` bytes, cut between two characters. */
export function truncateUtf8(text: string, limit: number): string {
  const encoder = new TextEncoder()
  if (encoder.encode(text).length <= limit) return text
  const { read } = encoder.encodeInto(text, new Uint8Array(limit - encoder.encode('…').length))
  return `${text.slice(0, read).trimEnd()}…`
}
