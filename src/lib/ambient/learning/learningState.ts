/** The record in `learning.json`. */
import { readJsonStrict } from '../../base/files/strictJson'
import { hasText, listOf, numberOf, recordOf } from '../../base/json/fields'
import { clampInteger } from '../../base/text/clampInteger'
import { clampBar, DEFAULT_BAR, USED_STREAK } from './bar'

export interface AmbientLearningState {
  bar: number
  /** "Used" taps in a row since the bar last came down. */
  usedStreak: number
  /** The bar that the taps alone lead to. The difference to `bar` comes from tuning. */
  feedbackBar: number
  wordingId: string
  /** The wake words of the last session. */
  wakeWords: string[]
}

export async function readLearningState(file: string): Promise<AmbientLearningState> {
  const read = await readJsonStrict(file)
  const { bar, usedStreak, feedbackBar, wordingId, wakeWords } = recordOf(read.ok && read.json)
  return {
    bar: clampBar(numberOf(bar) ?? DEFAULT_BAR),
    usedStreak: Number.isInteger(usedStreak) ? clampInteger(usedStreak, 0, USED_STREAK - 1, 0) : 0,
    feedbackBar: numberOf(feedbackBar) ?? numberOf(bar) ?? DEFAULT_BAR,
    wordingId: typeof wordingId === 'string' ? wordingId : 'current',
    wakeWords: keptWakeWords(wakeWords),
  }
}

export const keptWakeWords = (words: unknown): string[] =>
  listOf(words)
    .filter(hasText)
    .map(word => word.trim())
    .slice(0, 8)
