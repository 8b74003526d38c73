const ENDS_IN_WORD = /[\p{L}\p{N}]$/u

/** Where the term first begins a word, or -1. */
export function wordStartIndex(lower: string, term: string, from = 0): number {
  let at = lower.indexOf(term, from)
  // Some letters take two units of a text.
  while (at > 0 && ENDS_IN_WORD.test(lower.slice(Math.max(0, at - 2), at))) at = lower.indexOf(term, at + 1)
  return at
}

const ONE_WORD = /^[\p{L}\p{N}]+$/u
const START = /(?<![\p{L}\p{N}])./gsu

export const isOneWord = (lower: string): boolean => ONE_WORD.test(lower)

/** Where a term can begin in a word without spaces. */
export function* wordStarts(lower: string): Generator<number> {
  for (const { index } of lower.matchAll(START)) yield index
}
