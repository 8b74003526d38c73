/** A job's card says only what its task says. A run that has finished is not a job that is done, and prose is not proof. */
import { type Fields, hasText, listOf, recordOf, textOf } from '../../base/json/fields'
import { oneLine } from '../../base/text/plainText'
import { taskProofState } from '../../tasks/taskProof'
import type { SavedJob } from '../service/day/dayState'
import { idsOf, taskIdsOf, taskMatchesJob } from './taskIds'

export type JobPatch = Partial<SavedJob>

export interface JobReceipt {
  /** As the tool shows it, with `ambientProofVerified`. */
  task: Fields | null
  /** From the owner's latest loop, whatever that worked on. */
  receipt: unknown
  actualCredits?: number
}

interface TaskTruth extends Pick<SavedJob, 'taskStatus' | 'result' | 'proof' | 'completedAt' | 'artifacts'> {
  state: 'done' | 'review' | 'unverified' | 'failed' | 'archived' | 'needs_user' | 'open'
  claimedBy: string | null
}

interface LoopVerdict {
  status: string
  ok: unknown
}

/** The changes to the job, or null. */
export function ambientJobUpdate(
  job: SavedJob,
  { task, receipt, actualCredits }: JobReceipt,
): JobPatch | null {
  const truth = ambientTaskTruth(task, job)
  const byTask = truth ? patchOfTruth(job, truth) : {}
  const loop = byTask.status ? null : ambientLoopReceiptForJob(receipt, job, taskIdsOf(task))
  const patch = { ...byTask, ...(loop && patchOfLoop(job, loop)), ...(actualCredits && { actualCredits }) }
  const differs = ([field, value]: [string, unknown]) =>
    JSON.stringify(value ?? null) !== JSON.stringify(recordOf(job)[field] ?? null)
  return Object.entries(patch).some(differs) ? patch : null
}

export const proofOf = ({ review, metadata }: Fields): string =>
  [recordOf(review).proof, recordOf(metadata).latest_agent_proof].map(textOf).find(hasText) ?? ''

export const approvalOf = ({ review, metadata }: Fields): string =>
  textOf(recordOf(review).approval_status || recordOf(metadata).approval_status)

function ambientTaskTruth(task: Fields | null, job: SavedJob): TaskTruth | null {
  if (!taskMatchesJob(task, job)) return null
  const [metadata, review, proof] = [recordOf(task.metadata), recordOf(task.review), proofOf(task)]
  const isVerified = task.ambientProofVerified === true && taskProofState(proof).ok
  const taskStatus = plainText(task.status, 40)?.toLowerCase() ?? null
  return {
    ...stateOf(task, taskStatus ?? '', isVerified),
    taskStatus,
    claimedBy: idsOf(task.claimed_by)[0] ?? null,
    result: plainText([task.result, metadata.result, recordOf(review.result).changed].find(hasText), 600),
    proof: isVerified ? plainText(proof, 1200) : null,
    artifacts: isVerified ? safeArtifactRefs(proof, textOf(review.receipt_path)) : [],
  }
}

function stateOf(
  task: Fields,
  status: string,
  isVerified: boolean,
): Pick<TaskTruth, 'state' | 'completedAt'> {
  const is = (...statuses: string[]) => statuses.includes(status)
  const { accepted_at, accepted_by } = recordOf(task.metadata)
  const acceptedAt = isoFrom(accepted_at)
  const isAccepted = approvalOf(task).toLowerCase() === 'accepted' || (acceptedAt && hasText(accepted_by))
  const events = listOf(task.events).map(recordOf)
  const readyAt = isoFrom(events.findLast(event => event.event_type === 'proof_ready')?.created_at)

  if (is('done', 'accepted') || (isAccepted && is('review', 'archived')))
    return {
      state: isVerified ? 'done' : 'unverified',
      completedAt: isoFrom(task.done_at) ?? acceptedAt ?? readyAt,
    }
  if (is('review')) return { state: isVerified ? 'review' : 'unverified', completedAt: readyAt }
  if (is('archived')) return { state: 'archived', completedAt: null }
  if (is('failed', 'cancelled', 'canceled')) return { state: 'failed', completedAt: null }
  return { state: is('blocked', 'needs_user', 'needs-human') ? 'needs_user' : 'open', completedAt: null }
}

function patchOfTruth(job: SavedJob, { state, claimedBy, ...facts }: TaskTruth): JobPatch {
  const isTakenOver = claimedBy !== null && claimedBy !== job.owner
  const patch = {
    ...facts,
    ...(isTakenOver && { owner: claimedBy, engine: null, model: null, effort: null, error: null }),
  }
  if (state === 'open') return isTakenOver ? { ...patch, status: 'delegated' } : patch
  if (state === 'needs_user') return { ...patch, status: state }
  if (state === 'failed') return { ...patch, status: state, error: `Task is ${facts.taskStatus}` }
  return {
    ...patch,
    status: state,
    error: state === 'unverified' ? 'The task has no checkable proof yet' : null,
  }
}

/** A receipt counts only if it names this task alone and finished after the launch. */
function ambientLoopReceiptForJob(saved: unknown, job: SavedJob, taskAliases: string[]): LoopVerdict | null {
  const receipt = recordOf(saved)
  const finishedAt = Date.parse(textOf(receipt.finished_at || receipt.updated_at))
  if (!job.owner || receipt.member !== job.owner || !(finishedAt >= Date.parse(job.delegatedAt ?? '')))
    return null
  const targets = [receipt.selected_target, receipt.active_goal].map(target => recordOf(target).task_id)
  const named = idsOf(receipt.task_id, receipt.taskId, recordOf(receipt.task).id, ...targets)
  if (named.length === 0 || named.some(id => id !== job.taskId && !taskAliases.includes(id))) return null
  return { status: textOf(receipt.status).toLowerCase(), ok: receipt.ok }
}

function patchOfLoop(job: SavedJob, { status, ok }: LoopVerdict): JobPatch {
  if (ok === false || status === 'failed')
    return { status: 'failed', error: job.error || 'Member run failed' }
  if (status === 'completed')
    return { status: 'unverified', error: 'The member finished but the task has no proof yet' }
  if (status === 'blocked_on_human') return { status: 'needs_user' }
  return status === 'stopped' || status === 'idle' ? { status: 'waiting' } : {}
}

function safeArtifactRefs(...texts: string[]): string[] {
  const paths = texts
    .flatMap(text => text.match(/(?<=^|[\s"'`(])(?:nuvro\/runs|\.nuvro\/state)(?:\/[\w.@+-]+)+/g) ?? [])
    .map(path => path.replace(/\.+$/, ''))
  return [...new Set(paths)].filter(path => !path.includes('..') && path.length <= 200).slice(0, 5)
}

const plainText = (value: unknown, limit: number): string | null =>
  oneLine(textOf(value).replace(/[\0-\x1f\x7f]/g, ' '), limit) || null

function isoFrom(value: unknown): string | null {
  const isStamp = typeof value === 'number' || /^\d+$/.test(textOf(value))
  const time = new Date(isStamp ? Number(value) : textOf(value))
  return time.getTime() > 0 ? time.toISOString() : null
}
