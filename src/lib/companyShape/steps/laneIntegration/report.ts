/** The lane's proof as a page for people. Each run replaces the previous one. */
import { dirname, join } from 'node:path'
import { mkdir, writeFileAtomic } from '../../../projects/ownFiles'
import { COMPANY_FOLDER, SOURCE_TASK } from '../../batch'
import { type Lane, SPLIT_PLAN_PATH } from '../../lanes'
import { prList } from '../laneFacts'
import type { Trial } from './trial'
import type { WorktreeCleanup } from './worktree'

interface Report {
  generatedAt: string
  laneId: string
  lane: Lane
  target: string | null
  preflightReceipt: string | null
  isCurrent: boolean
  trial: Trial
  cleanup: WorktreeCleanup
}

/** The date is the batch's, not the run's. */
export const laneReportPath = (root: string, laneId: string): string =>
  join(root, COMPANY_FOLDER, 'integration', `feedback-batch-${laneId}-2026-05-10.md`)

export async function writeReport(path: string, report: Report): Promise<void> {
  const { generatedAt, laneId, lane, target, preflightReceipt, isCurrent, trial, cleanup } = report
  const lines = [
    `# Feedback Batch Lane Integration - ${laneId}`,
    '',
    `> Created: ${generatedAt}`,
    '> Source task: TRQ-366',
    `> Parent task: ${SOURCE_TASK}`,
    `> Status: ${trial.status}`,
    '',
    '## Lane',
    '',
    `- Lane: \`${laneId}\` (${lane.title})`,
    `- PRs: ${prList(lane)}`,
    `- Feedback/trace: ${lane.feedbackIds.join(', ')}`,
    `- Split plan: \`${SPLIT_PLAN_PATH}\``,
    '',
    '## Target',
    '',
    `- base: origin/master ${target ?? 'unknown'}`,
    `- latest preflight: ${preflightReceipt ?? 'unknown'}`,
    `- current with latest preflight: ${isCurrent ? 'yes' : 'no'}`,
    '',
    '## Proof',
    '',
    `- worktree: \`${trial.worktreePath ?? 'none'}\``,
    `- changed files: ${trial.changedFiles.length}`,
    ...trial.checks.map(({ label, ok }) => `- ${label}: ${ok ? 'pass' : 'fail'}`),
    `- cleanup: ${cleanup.removed ? 'generated worktree removed' : (cleanup.skippedReason ?? 'not removed')}`,
    '',
    '## Guardrail',
    '',
    'This is local-only proof. Do not merge, deploy, run live canaries, or mutate feedback from this report alone.',
  ]
  await mkdir(dirname(path), { recursive: true })
  await writeFileAtomic(path, `${lines.join('\n')}\n`)
}
