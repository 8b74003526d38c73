/** Whether two texts say the same, however they are set: engines repeat themselves with other spaces and small changes. */

export const compactForm = (text: string): string => text.replace(/\s+/g, '')

/** A text that is made ready once for being compared with many others. */
export interface Comparable {
  /** Only its letters and digits, in lower case. */
  letters: string
  /** All its short pieces. */
  pieces(): ReadonlySet<string>
}

export function comparable(text: string): Comparable {
  const letters = text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '')
  let pieces: ReadonlySet<string> | undefined
  return { letters, pieces: () => (pieces ??= new Set(piecesOf(letters))) }
}

const PIECE_LENGTH = 6
const SHORTEST_ALIKE = 24
const GREATEST_DIFFERENCE = 0.08
/** How many of its pieces a text must share with the other one. */
const SHARE_IN_COMMON = 0.9

export function isLooselySame(a: Comparable, b: Comparable): boolean {
  if (!a.letters || !b.letters) return false
  if (a.letters === b.letters) return true
  const [shorter, longer] = a.letters.length < b.letters.length ? [a, b] : [b, a]
  const [short, long] = [shorter.letters.length, longer.letters.length]
  if (short < SHORTEST_ALIKE || long - short > Math.max(6, Math.floor(long * GREATEST_DIFFERENCE)))
    return false

  const known = longer.pieces()
  let mayMiss = (short - PIECE_LENGTH + 1) * (1 - SHARE_IN_COMMON)
  for (const piece of piecesOf(shorter.letters)) if (!known.has(piece) && --mayMiss < 0) return false
  return true
}

function* piecesOf(letters: string): Iterable<string> {
  for (let start = 0; start + PIECE_LENGTH <= letters.length; start++)
    yield letters.slice(start, start + PIECE_LENGTH)
}
