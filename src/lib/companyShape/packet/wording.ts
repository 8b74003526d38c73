/** For lists in which some entries stand only under a condition: what is no text, or an empty one, is left out. */
export const present = (...entries: unknown[]): string[] =>
  entries.filter((entry): entry is string => typeof entry === 'string' && entry !== '')

/** A question or a hold for the person, which shows as a block of plain text. */
export const fenced = (...lines: string[]): string => ['```text', ...lines, '```'].join('\n')

/** Stands between what the lanes lack and what the whole batch lacks. */
export const SEPARATELY_BLOCKED = '; full batch remains separately blocked: '
