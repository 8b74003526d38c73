const REPLACEMENTS: [RegExp, (found: string) => string][] = [
  [/https?:\/\/[^\s"')]+/g, address => (URL.canParse(address) ? new URL(address).origin : 'url')],
  [/(?<![^\s"'(])\/(?:api|v\d)[^\s"')]*/g, () => '/api/...'],
  [/\/Users\/[^/\s]+/g, () => '~'],
  [/(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g, () => '<email>'],
  [/\b[\w-]{28,}\b/g, () => '<token>'],
  [/\s+/g, () => ' '],
]

/**
 * Removes from an error's text whatever could identify a person or serve as a key, as it is copied into tasks and
 * members' inboxes.
 */
export const sanitize = (text: unknown, longest = 80): string =>
  REPLACEMENTS.reduce((rest, [pattern, standIn]) => rest.replace(pattern, standIn), String(text ?? ''))
    .trim()
    .slice(0, longest)
