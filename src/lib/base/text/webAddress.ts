const LONGEST_LINK = 8192

export const isHttpUrl = (value: unknown): value is string => hasScheme(value, 'http:', 'https:')

/** A link that may be handed to the person's own browser or mail program, in its normal form; null for any other. */
export function validateExternalUrl(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > LONGEST_LINK || /[\x00-\x20\x7f]/.test(value)) return null
  return hasScheme(value, 'http:', 'https:', 'mailto:') ? new URL(value).href : null
}

/** What an encoded part of an address says; undefined for a text that is no such part, as "100%" isn't. */
export function decodedPart(text: string): string | undefined {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}

const hasScheme = (value: unknown, ...schemes: string[]): value is string =>
  typeof value === 'string' && URL.canParse(value) && schemes.includes(new URL(value).protocol)
