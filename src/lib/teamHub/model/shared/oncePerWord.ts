const MOST_WORDS = 1000

/** Thousands of tasks share a few statuses and names, so each is reworded once. Anything but text gives ''. */
export function oncePerWord(reword: (word: string) => string): (word: unknown) => string {
  const known = new Map<string, string>()
  return word => {
    if (typeof word !== 'string' || !word) return ''
    let result = known.get(word)
    if (result === undefined) {
      if (known.size >= MOST_WORDS) known.clear()
      result = reword(word)
      known.set(word, result)
    }
    return result
  }
}
