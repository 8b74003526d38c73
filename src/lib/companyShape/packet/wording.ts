/** Joins lists with conditional entries: empty texts and other values are left out. */
export const present = (...entries: unknown[]): string[] =>
  entries.filter((entry): entry is string => typeof entry === 'string' && entry !== '')

/** A question or a hold for the person, as a block of plain text. */
export const fenced = (...lines: string[]): string => ['```text', ...lines, '```'].join('\n')

/** Separates what the lanes lack from what the whole batch lacks. */
export const SEPARATELY_BLOCKED = '; full batch remains separately blocked: '
