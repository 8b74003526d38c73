const WORD_START = 8
const CONSECUTIVE = 6
const SEPARATORS = '/-_. '

/** How well the letters of a query are found in a text, in their order; null when they aren't. Both are `spelledAsTyped`. */
export function fuzzyScorer(query: string): (text: string) => number | null {
  const letters = query.replace(/\s+/g, ' ').split('')
  return text => {
    let score = 0
    let previous = -1
    for (const letter of letters) {
      const at = letter === ' ' ? nextSeparator(text, previous + 1) : text.indexOf(letter, previous + 1)
      if (at < 0) return null
      if (at === 0 || SEPARATORS.includes(text[at - 1]!)) score += WORD_START
      if (previous < 0) score -= at * 0.5 + text.length * 0.05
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
