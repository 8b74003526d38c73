/** The lowest rank is shown first. */
import type {
  TeamHubAttentionState,
  TeamHubCoordinationState,
  TeamHubLoopExecutionState,
  TeamHubLoopStage,
  TeamHubRunState,
  TeamHubSimState,
  TeamHubValidationState,
} from '../types'

export const stateRank = rankIn<TeamHubRunState>([
  'needs',
  'failed',
  'running',
  'queued',
  'waiting',
  'passed',
])

export const attentionRank = rankIn<TeamHubAttentionState>(['needs_judgment', 'quiet'])

export const proofRank = rankIn<TeamHubValidationState>(['failed', 'missing', 'pending', 'passed'])

export const loopStageRank = rankIn<TeamHubLoopStage>([
  'review',
  'retry',
  'validate',
  'do',
  'plan',
  'waiting',
  'done',
])

export const loopExecutionRank = rankIn<TeamHubLoopExecutionState>([
  'paused',
  'retry_limited',
  'run_now',
  'running',
  'scheduled',
  'resting',
  'manual',
  'complete',
])

export const coordinationRank = rankIn<TeamHubCoordinationState>([
  'claimed',
  'delegated',
  'assigned',
  'owned',
  'unassigned',
])

export const simStateRank = rankIn<TeamHubSimState>([
  'Needs you',
  'Blocked',
  'Working',
  'Waiting',
  'Ready',
  'Done',
])

function rankIn<Value>(order: Value[]): (value: Value) => number {
  const ranks = new Map(order.map((value, rank) => [value, rank]))
  return value => ranks.get(value) ?? order.length
}
