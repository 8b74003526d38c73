/** Facts about runs for rooms, packets and rows. */
import { numberOf } from '../../../base/json/fields'
import { firstBy } from '../../../base/lists'
import { nextRunTime } from '../shared/time'
import type { TeamHubAttentionState, TeamHubRun, TeamHubRunState } from '../types'

/** The worth of proof without a score. */
export const PROOF_SCORES = { passed: 82, unproved: 64, failed: 42 }

export const isActive = ({ state }: { state: TeamHubRunState }): boolean =>
  state === 'running' || state === 'queued'

export const hasPassed = (run: TeamHubRun): boolean => run.validation.state === 'passed'

export const hasFailed = (run: TeamHubRun): boolean => run.validation.state === 'failed'

export const awaitsProof = (run: TeamHubRun): boolean => run.validation.state === 'pending'

export const isFinished = (run: TeamHubRun): boolean => hasPassed(run) || run.loopStage === 'done'

export const needsJudgment = ({ attention }: { attention: TeamHubAttentionState }): boolean =>
  attention === 'needs_judgment'

export const attentionForRuns = (runs: readonly TeamHubRun[]): TeamHubAttentionState =>
  runs.some(needsJudgment) ? 'needs_judgment' : 'quiet'

/** A run with an unreadable time counts as scheduled, after all others. */
export const nextDueRun = (runs: readonly TeamHubRun[]): TeamHubRun | undefined =>
  firstBy(
    runs.filter(run => run.nextRunAt != null),
    run => nextRunTime(run.nextRunAt),
  )

/** Scores come out of 10 or out of 100. */
export function normalizedMemberScore(value: unknown): number | null {
  const score = numberOf(value)
  return score !== null && score <= 10 ? score * 10 : score
}

export const validationScore = ({ validation }: TeamHubRun): number | null =>
  normalizedMemberScore(validation.score ?? validation.reward)

export function proofStrength(run: TeamHubRun): number {
  if (hasPassed(run)) return validationScore(run) ?? PROOF_SCORES.passed
  return validationScore(run) ?? (hasFailed(run) ? PROOF_SCORES.failed : 0)
}
