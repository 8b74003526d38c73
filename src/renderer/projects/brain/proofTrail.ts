import type { TeamHubRun } from '../../../lib/teamHub/model'
import type { TaskProjectionTask } from '../../../types'

const LONGEST_TRAIL = 4

export interface ProofTrailItem {
  label: string
  detail: string
  state: 'passed' | 'needs' | 'running' | 'missing'
  score: number | null
}

/** Runs first; reviewed tasks fill what is left. */
export const proofTrailItems = (
  runs: readonly TeamHubRun[],
  reviewed: readonly TaskProjectionTask[],
): ProofTrailItem[] =>
  [...runs.slice(0, LONGEST_TRAIL).map(itemOfRun), ...reviewed.slice(0, LONGEST_TRAIL).map(itemOfTask)].slice(
    0,
    LONGEST_TRAIL,
  )

const itemOfRun = (run: TeamHubRun): ProofTrailItem => ({
  label: run.title || run.validation.label || 'Nuvro run',
  detail: run.validation.detail || run.quickLine || run.validation.label || 'Proof is still forming.',
  state: runProofState(run),
  score: run.validation.score ?? run.validation.reward ?? null,
})

const itemOfTask = ({ title, review }: TaskProjectionTask): ProofTrailItem => ({
  label: title,
  detail: review?.proof || 'Review proof attached.',
  state: 'passed',
  score: review?.reward ?? null,
})

function runProofState({ state, validation, attention }: TeamHubRun): ProofTrailItem['state'] {
  if (validation.state === 'passed') return 'passed'
  if (validation.state === 'failed' || attention === 'needs_judgment' || state === 'needs') return 'needs'
  return ['running', 'queued'].includes(state.toLowerCase()) ? 'running' : 'missing'
}
