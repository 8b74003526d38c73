/** How sure the judge has to be before anything is done, and how the person's taps move that. */
import { JUDGE_ACT_P } from '../service/judge/tier'

export const DEFAULT_BAR = JUDGE_ACT_P
export const USED_STREAK = 10

export const clampBar = (bar: number): number => Math.min(0.85, Math.max(0.65, bar))

/** Rounded to hundredths, and within bounds. */
export const settledBar = (bar: number): number => clampBar(Math.round(bar * 100) / 100)

/** Starts over each time, so that a changed tap counts only as what it is now. */
export function replayBar(taps: Iterable<string>): { feedbackBar: number; usedStreak: number } {
  let [feedbackBar, usedStreak] = [DEFAULT_BAR, 0]
  for (const tap of taps) {
    usedStreak = tap === 'Used' ? usedStreak + 1 : 0
    if (tap === 'Wrong') feedbackBar = settledBar(feedbackBar + 0.03)
    if (usedStreak === USED_STREAK) [feedbackBar, usedStreak] = [settledBar(feedbackBar - 0.01), 0]
  }
  return { feedbackBar, usedStreak }
}
