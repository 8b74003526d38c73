const LONGEST_LINK = 8192

export const isHttpUrl = (value: unknown): value is string => hasScheme(value, 'http:', 'https:')

/** A link that may be handed to the person's own browser or mail program, in its normal form; null for any other. */
export function validateExternalUrl(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > LONGEST_LINK || /[\x00-\x20\x7f]/.test(value)) return null
  return hasScheme(value, 'http:', 'https:', 'mailto:') ? new URL(value).href : null
}

const hasScheme = (value: unknown, ...schemes: string[]): value is string =>
  typeof value === 'string' && URL.canParse(value) && schemes.includes(new URL(value).protocol)
