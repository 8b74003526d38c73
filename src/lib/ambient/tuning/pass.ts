/** What the steps of a tuning pass work on. */
import type { JudgeCache } from './judgeCache'
import type { JudgeCaller } from './judgeCaller'
import type { Setting } from './progress'
import { type Followers, type JudgeInput, type LabeledRow, type SplitScores, scoreSplits } from './replay'
import type { JudgeAnswer, Run } from './run'

export interface Pass {
  run: Run
  caller: JudgeCaller
  cache: JudgeCache
  rows: readonly LabeledRow[]
  followers: Followers
  /** A matching line acts without the judge. */
  wake: RegExp
  current: Setting
  /** The wordings on trial, the current one first. */
  wordingIds: readonly string[]
  /** The rows whose answers failed. */
  skipped: Set<LabeledRow>
  /** From the cache, or asked for and cached. */
  answer(input: JudgeInput, wordingId: string): Promise<JudgeAnswer | undefined>
}

/** By wording. `combined` has the answers for held rows together with their followers. */
export type Answers = Record<string, Record<'verdicts' | 'combined', Map<LabeledRow, JudgeAnswer>>>

export const noAnswers = (wordingIds: readonly string[]): Answers =>
  Object.fromEntries(wordingIds.map(id => [id, { verdicts: new Map(), combined: new Map() }]))

export const scoreSetting = (
  { followers, wake }: Pass,
  rows: readonly LabeledRow[],
  answers: Answers,
  { bar, wordingId }: Setting,
): SplitScores => scoreSplits({ rows, followers, wake, bar, ...answers[wordingId]! })

/** The rows and their followers that the live trigger could join. */
export const possiblePairs = ({ followers, wake }: Pass): [LabeledRow, LabeledRow][] =>
  [...followers].filter(pair => !pair.some(({ line }) => wake.test(line)))
