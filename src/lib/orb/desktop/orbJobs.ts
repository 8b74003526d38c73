/** The jobs approved through the desktop orb, and the evidence of their results. Lists are newest last. */
import type { OrbHandoff, OrbJob } from '../../../types'
import { firstText, hasText, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { lastWordsOf } from '../../memberRuns/receipt/tickReceipt'
import { memberRunFinalOutcome } from '../../members/runChat/outcome'

export const orbJobStateLabels: Record<OrbJob['state'], string> = {
  queued: 'Queued',
  unknown: 'Checking submission',
  running: 'Working',
  done: 'Completed task',
  failed: 'Needs attention',
}

const TASK_STATUSES: [OrbJob['state'], string[]][] = [
  ['done', ['done', 'complete', 'completed']],
  ['failed', ['failed', 'error', 'cancelled', 'canceled']],
  ['running', ['doing', 'in-progress', 'in_progress', 'active', 'working']],
]

export const isFinished = ({ state }: Pick<OrbJob, 'state'>): boolean =>
  state === 'done' || state === 'failed'

export const newOrbJob = (
  projectPath: string,
  { result, ...handoff }: OrbHandoff,
  now = Date.now(),
): OrbJob => ({
  ...handoff,
  id: `orbjob-${now.toString(36)}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`,
  projectPath,
  expectedResult: result,
  executor: 'this-mac',
  state: 'queued',
  evidence: [],
  startedAt: now,
  updatedAt: now,
})

export const patchOrbJob = (jobs: readonly OrbJob[], id: string, change: Partial<OrbJob>, now = Date.now()) =>
  jobs.map(job =>
    job.id === id ? { ...job, ...change, evidence: change.evidence ?? job.evidence, updatedAt: now } : job,
  )

export const orbJobsForProject = (jobs: readonly OrbJob[], projectPath: string | undefined): OrbJob[] =>
  projectPath ? jobs.filter(job => job.projectPath === projectPath) : []

/** Null unless exactly one task in the job's project has its task id. */
export function orbTaskStatusFromProjection(
  { taskId, ...job }: OrbJob,
  projectPath: string,
  projection: unknown,
): Pick<OrbJob, 'state' | 'evidence'> | null {
  const { schema, tasks } = recordOf(projection)
  if (!taskId || job.projectPath !== projectPath || schema !== 'nuvro.task_projection.v1') return null
  const [task, another] = listOf(tasks)
    .map(recordOf)
    .filter(({ id, display_id, legacy_ref }) => [id, display_id, legacy_ref].includes(taskId))
  if (!task || another) return null
  const status = textOf(task.status).toLowerCase()
  return {
    state: TASK_STATUSES.find(([, statuses]) => statuses.includes(status))?.[0] ?? 'queued',
    evidence: [
      `Task status: ${status || 'not recorded'}`,
      ...labelled({ Result: task.result, Proof: recordOf(task.review).proof }, 6000),
    ],
  }
}

/** The evidence in a member's run on this computer. */
export function orbRunEvidence(run: unknown): { ok: boolean; evidence: string[]; receiptPath?: string } {
  if (!isRecord(run)) return { ok: false, evidence: ['The run returned nothing.'] }
  const receiptPath = firstText(run, ['receiptPath', 'receipt_path']) || undefined
  const { heldBecause, text } = memberRunFinalOutcome({ receipt: run, durationMs: 0 })
  const inShort = heldBecause ? text : lastWordsOf(run)
  const evidence = labelled(
    {
      Status: run.status,
      Summary: firstText(recordOf(run.agent), ['summary', 'result']) || run.summary || inShort,
      Reason: run.reason,
      'Needs you': run.ask,
      Error: run.error,
      Receipt: receiptPath,
    },
    2000,
  )
  return {
    ok: run.ok !== false,
    evidence: evidence.length > 0 ? evidence : ['The run finished without a summary.'],
    receiptPath,
  }
}

export function orbNextMoveMessage(jobs: readonly OrbJob[]): string {
  const results = jobs
    .filter(isFinished)
    .slice(-3)
    .map(({ member, state, title, evidence }) => `- ${member} (${state}): ${title}. ${evidence.join(' ')}`)
  const happened = results.length > 0 ? ['Here is what actually happened:', ...results] : []
  return [...happened, 'What is the next best move?'].join('\n')
}

const labelled = (texts: Record<string, unknown>, longest: number): string[] =>
  Object.entries(texts).flatMap(([label, text]) =>
    hasText(text) ? `${label}: ${text.trim().slice(0, longest)}` : [],
  )
