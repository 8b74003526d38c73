/** The receipt of a mission block: all that the run leaves behind, and what the document polls. */
import { join } from 'node:path'
import type { MissionBlockResult } from '../../../../types'
import { runsFolder } from '../../../projects/runsFolder'

export const MISSION_BLOCK_TIMEOUT_MS = 90_000
export const MISSION_BLOCK_MAX_BUDGET_USD = 0.5
export const TIME_IS_UP = 'The mission reached its 90-second limit.'

export const VERIFIER_ARGS = ['status', '--short', '--untracked-files=all']

export interface MissionBlockReceipt extends MissionBlockResult {
  schema: 'tarquen.mission_block.v1'
  runId: string
  projectPath: string
  documentPath: string | null
  prompt: string
  receiptPath: string
  startedAt?: string
  sourceHead?: string
  model?: string
  finishedAt?: string
  sourceHeadAfter?: string
  sourceHeadUnchanged?: boolean
  filesChanged?: string[]
  agent?: { status: number | null; stderrTail: string }
}

/** Records in it are replaced as a whole, not merged. */
export type ReceiptPatch = Partial<MissionBlockReceipt>

export const missionBlockReceiptPath = (root: string, runId: string): string =>
  join(runsFolder(root), `mission-block-${runId}.json`)

export function queuedReceipt(
  asked: Pick<MissionBlockReceipt, 'runId' | 'projectPath' | 'documentPath' | 'prompt'>,
  createdAt: string,
): MissionBlockReceipt {
  return {
    schema: 'tarquen.mission_block.v1',
    ok: true,
    status: 'queued',
    stage: 'Queued',
    ...asked,
    receiptPath: missionBlockReceiptPath(asked.projectPath, asked.runId),
    createdAt,
    updatedAt: createdAt,
    appliedDiff: false,
    budget: budgetOf(null, null),
    time: timeOf(0, false),
    verifier: verifierOf('pending'),
  }
}

export const stopped = (error: string): ReceiptPatch => ({
  ok: false,
  status: 'error',
  stage: 'Stopped',
  error,
})

export const budgetOf = (actualUsd: number | null, passed: boolean | null) => ({
  maxUsd: MISSION_BLOCK_MAX_BUDGET_USD,
  actualUsd,
  enforced: true,
  enforcedBy: 'claude-cli --max-budget-usd',
  passed,
})

export const timeOf = (actualMs: number, timedOut: boolean) => ({
  maxMs: MISSION_BLOCK_TIMEOUT_MS,
  actualMs,
  timedOut,
})

export const verifierOf = (status: 'pending' | 'passed' | 'failed') => ({
  status,
  command: `git ${VERIFIER_ARGS.join(' ')}`,
  readOnly: true,
  noDiffApplied: true,
})

export const worktreeOf = (path: string, cleanedUp: boolean) => ({
  path,
  disposable: true,
  sandbox: 'read-only',
  cleanedUp,
})
