import { spelledAsTyped } from '../../../lib/base/text/spelledAsTyped'

const WORD_START = 8
const CONSECUTIVE = 6
const SEPARATORS = '/-_. '

/** How well the letters of a query are found in a text, in their order; null when they aren't. */
export function fuzzyScorer(query: string): (text: string) => number | null {
  const letters = spelledAsTyped(query).replace(/\s+/g, ' ').split('')
  return text => {
    const lower = spelledAsTyped(text)
    let score = 0
    let previous = -1
    for (const letter of letters) {
      const at = letter === ' ' ? nextSeparator(lower, previous + 1) : lower.indexOf(letter, previous + 1)
      if (at < 0) return null
      if (at === 0 || SEPARATORS.includes(lower[at - 1]!)) score += WORD_START
      if (previous < 0) score -= at * 0.5 + lower.length * 0.05
      else if (at === previous + 1) score += CONSECUTIVE
      score += 1
      previous = at
    }
    return score
  }
}

function nextSeparator(text: string, from: number): number {
  for (let at = from; at < text.length; at++) if (SEPARATORS.includes(text[at]!)) return at
  return -1
}
