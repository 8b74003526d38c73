/** Paragraphs that an engine told twice in one reply: only the last telling stays. */
import { splitCode } from './code'
import { type Comparable, comparable, isLooselySame } from './sameText'

/** Lists, headings, quotes and tables may repeat themselves with reason. */
const NOT_PROSE = /^\s*(?:[-*+>|#]|\d+[.)]\s)/
/** Letters. What is shorter than a sentence ("For example:") may come twice. */
const SHORTEST = 24

export function dropRepeatedProse(text: string): string {
  const beats = splitCode(text).flatMap((piece, place) =>
    place % 2 === 1
      ? { text: piece, isProse: false }
      : piece
          .split(/\n(?:[ \t]*\n)+/)
          .filter(beat => beat.trim())
          .map(beat => ({ text: beat.replace(/^\n+|\n+$/g, ''), isProse: !NOT_PROSE.test(beat) })),
  )
  const toldLater: Comparable[] = []
  const kept = beats.reverse().filter(beat => {
    const prose = comparable(beat.isProse ? beat.text : '')
    if (prose.letters.length < SHORTEST) return true
    if (toldLater.some(later => isLooselySame(later, prose))) return false
    toldLater.push(prose)
    return true
  })
  if (kept.length === beats.length) return text
  return kept
    .reverse()
    .map(beat => beat.text)
    .join('\n\n')
}
