/** The settings near the current one, and when one of them counts as better. */
import { settledBar } from '../learning/bar'
import type { Setting } from './progress'
import type { SplitScores } from './replay'

const BAR_STEP = 0.05

export interface Candidate {
  setting: Setting
  scores: SplitScores
}

export const barCandidates = (bar: number): number[] =>
  [bar - BAR_STEP, bar + BAR_STEP].map(settledBar).filter(other => other !== bar)

export const checkMargin = (positives: number): number => Math.max(4, Math.ceil(positives / 50))

/** Better on the tuning half, and clearly better on the other. */
export const comparable = (candidate: SplitScores, current: SplitScores): boolean =>
  candidate.tune.score > current.tune.score &&
  candidate.check.score - current.check.score >= checkMargin(current.check.positives)

/** Of equals, the first wins, so the current wording must lead `wordingIds`. */
export function bestCandidate(
  current: Candidate,
  wordingIds: readonly string[],
  scoresOf: (setting: Setting) => SplitScores,
): Candidate | undefined {
  const bars = [current.setting.bar, ...barCandidates(current.setting.bar)]
  const total = ({ scores }: Candidate) => scores.tune.score + scores.check.score
  return wordingIds
    .flatMap(wordingId => bars.map(bar => ({ bar, wordingId })))
    .map(setting => ({ setting, scores: scoresOf(setting) }))
    .filter(({ scores }) => comparable(scores, current.scores))
    .sort((one, other) => total(other) - total(one))[0]
}
