/** The ledger of tasks that a member's room has made: the newest few, each once, as last seen. */
import type { LinkedTaskState, TaskProjectionTask } from '../../../types'
import { firstText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { taskDisplayRef, taskDisplayTitle } from '../../tasks/taskDisplay'
import { cut } from '../commander/text'
import { joinParts } from '../model/shared/text'
import { hasIdentity, identityOf, isTaskRef, type Ledger, newestFirst } from './entry'

export const TEAM_HUB_LINKED_TASK_LIMIT = 8

const LONGEST_TITLE = 120
const SAYS_NOTHING = /^\s*(?:task\s*:\s*)*(?:linked\s+task\b|$)/i

/** Later entries win, but empty fields don't. */
export function mergeTeamHubLinkedTasks(
  existing: Ledger,
  next?: Ledger | LinkedTaskState,
): LinkedTaskState[] {
  const merged: LinkedTaskState[] = []
  for (const item of [existing, next].flat()) {
    if (!item) continue
    const parts = identityOf(item)
    const index = merged.findIndex(known => identityOf(known).some(part => parts.includes(part)))
    merged[index < 0 ? merged.length : index] = layOver(merged[index] ?? {}, item)
  }
  return newestFirst(merged).slice(0, TEAM_HUB_LINKED_TASK_LIMIT)
}

/** Merges again at the end: only the project's tasks show which id and reference are the same task. */
export const refreshTeamHubLinkedTasks = (
  ledger: Ledger,
  tasks: readonly TaskProjectionTask[] = [],
): LinkedTaskState[] =>
  mergeTeamHubLinkedTasks(
    mergeTeamHubLinkedTasks(ledger).map(entry => refreshTeamHubLinkedTaskState(entry, tasks)),
  )

export function refreshTeamHubLinkedTaskState(
  entry: LinkedTaskState,
  tasks: readonly TaskProjectionTask[] = [],
): LinkedTaskState {
  const id = trimmedTextOf(entry.taskId)
  const ref = trimmedTextOf(entry.taskRef).toUpperCase()
  const task = tasks.find(
    task =>
      (id && [task.id, task.display_id, task.legacy_ref].includes(id)) ||
      (ref && [taskDisplayRef(task), task.display_id, task.legacy_ref].includes(ref)),
  )
  if (!task) return entry
  const metadata = recordOf(task.metadata)
  const latestAgentProof = textOf(metadata.latest_agent_proof)
  return {
    ...entry,
    ...withoutEmpty({
      taskId: task.id,
      taskRef: taskDisplayRef(task),
      title: taskDisplayTitle(task, LONGEST_TITLE),
      result: trimmedTextOf(task.result),
      owner:
        task.claimed_by || task.owner || firstText(metadata, ['assigned_to', 'delegated_to', 'delegate_to']),
      status: task.status,
      proof: task.review?.proof || latestAgentProof,
      approvalStatus: task.review?.approval_status || textOf(metadata.approval_status),
      latestEventType: task.latest_event_type,
      latestAgentProof,
      updatedAt: task.updated_at || entry.updatedAt || entry.createdAt,
      doneAt: task.done_at,
    }),
  }
}

/** The ledger for a member's prompt; empty when there is none. */
export function buildTeamHubLinkedTaskContext(ledger: Ledger, tasks?: readonly TaskProjectionTask[]): string {
  const entries = refreshTeamHubLinkedTasks(ledger, tasks).filter(hasIdentity)
  if (entries.length === 0) return ''
  return joinParts(
    [
      '## Linked Task Ledger',
      'These durable tasks were created from this member room. Treat this ledger as authoritative for whether a task exists, what owns execution, and what status/proof state it has.',
      'If the user asks whether a task was created, answer from this ledger before giving any caveat.',
      ...entries.flatMap(promptLinesOf),
    ],
    '\n',
  )
}

function promptLinesOf(entry: LinkedTaskState) {
  const source = joinParts([entry.sourceTitle, entry.sourceThreadId && `(${entry.sourceThreadId})`], ' ')
  return [
    `- ${entry.taskRef || entry.taskId}: ${cut(entry.title, 140)}`,
    entry.owner && `  owner: ${entry.owner}`,
    `  status: ${entry.status || 'created'}`,
    entry.proof && `  proof: ${cut(entry.proof, 180)}`,
    entry.latestEventType && `  latest_event: ${entry.latestEventType}`,
    entry.threadId && `  task_thread: ${entry.threadId}`,
    source && `  source_member_room: ${source}`,
  ]
}

function layOver(earlier: Partial<LinkedTaskState>, item: LinkedTaskState): LinkedTaskState {
  const laterId = item.taskId || item.taskRef || identityOf(item)[0] || `${item.owner ?? ''}:${item.title}`
  return {
    ...earlier,
    ...withoutEmpty({
      ...item,
      updatedAt: item.updatedAt || earlier.updatedAt || item.createdAt || earlier.createdAt,
    }),
    taskId: betterLinkedTaskId(trimmedTextOf(earlier.taskId), trimmedTextOf(laterId)),
    title:
      betterTitle(textOf(earlier.title), textOf(item.title)) ||
      item.taskRef ||
      earlier.taskRef ||
      'Linked task',
  }
}

/** An id of the task store beats a reference. */
function betterLinkedTaskId(earlier: string, later: string): string {
  if (!earlier || !later) return earlier || later
  if (isTaskRef(earlier) !== isTaskRef(later)) return isTaskRef(earlier) ? later : earlier
  return later.length > earlier.length ? later : earlier
}

function betterTitle(earlier: string, later: string): string {
  const useful = [later, earlier].find(title => !SAYS_NOTHING.test(title))
  return useful ? taskDisplayTitle(useful, LONGEST_TITLE) : later || earlier
}

const withoutEmpty = (fields: { [Name in keyof LinkedTaskState]?: LinkedTaskState[Name] | null }) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<LinkedTaskState>
