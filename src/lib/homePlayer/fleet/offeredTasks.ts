/** Lists the tasks that a workspace offers to this computer, and adds new ones. */
import { randomUUID } from 'node:crypto'
import type { LocalFleetTaskView } from '../../../types'
import { type Fields, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { isUuid } from '../../base/text/identifiers'
import { isDefiniteRefusal, type Operation, wasTurnedAway } from './operation'
import { isSoundDraft, LONGEST_DESCRIPTION } from './recoveryRecord'
import { unregistered } from './register'
import { FleetFailure } from './views'

type TaskRow = LocalFleetTaskView['tasks'][number]

export async function list(operation: Operation): Promise<LocalFleetTaskView> {
  const { device, pendingCreation } = operation.record
  if (!device) return unregistered(operation)
  const tasks = await fetchOffered(operation)
  if (!tasks) throw new FleetFailure('invalid_response')
  return { ...operation.view(pendingCreation && 'pending_creation'), tasks }
}

/** Without texts it repeats the pending creation under the same id. */
export async function create(operation: Operation, asked: { title?: string; description?: string }) {
  const { device, pendingCreation: pending } = operation.record
  if (!device) return operation.view('registration_required')
  const title = trimmedTextOf(asked.title ?? pending?.title)
  const description = trimmedTextOf(asked.description ?? pending?.description)
  if (!isSoundDraft({ title, description }))
    return operation.refuse(
      'blocked',
      'Provide a draft title (up to 200 characters) and instructions (up to 16000 characters).',
      'invalid_draft',
    )
  if (pending && (pending.title !== title || pending.description !== description))
    return operation.refuse(
      'pending_creation',
      'The previous draft creation is uncertain. Retry its saved title and instructions before creating another.',
      'creation_pending',
    )

  const taskId = pending?.taskId ?? randomUUID()
  if (!pending) await operation.save({ pendingCreation: { taskId, title, description } })
  let task: Fields
  try {
    const answer = await operation.call('/tasks', { task_id: taskId, title, description })
    task = recordOf(answer.task)
    const isAsSent = task.task_id === taskId && task.title === title && task.description === description
    if (answer.ok !== true || !isAsSent || !isDraftTask(task, operation))
      throw new FleetFailure('invalid_response')
  } catch (failure) {
    // This refusal says nothing about an earlier request, whose answer was lost and which may have created the task.
    const isInDoubt = pending && wasTurnedAway(failure)
    if (isInDoubt || !isDefiniteRefusal(failure)) return operation.failed(failure, 'pending_creation')
    // A pending creation would keep every run from starting.
    await operation.save({ pendingCreation: undefined })
    return operation.failed(failure)
  }
  await operation.save({ pendingCreation: undefined })
  return { ...operation.view(), tasks: [{ ...rowOf(task), state: textOf(task.state) }] }
}

/** Undefined if the answer isn't for this device. */
export async function fetchOffered(operation: Operation): Promise<TaskRow[] | undefined> {
  const { ok, device_id, claimable } = await operation.call('/tasks?limit=50')
  if (ok !== true || device_id !== operation.record.device?.id || !Array.isArray(claimable)) return undefined
  return claimable
    .map(recordOf)
    .filter(task => isDraftTask(task, operation) && task.state === 'open')
    .map(rowOf)
}

/** Whether the task is for the model on this computer, in this workspace, and needs nobody's approval. */
export function isDraftTask(task: Fields, { scope }: Operation): boolean {
  const { engine, capability, workspace_id } = recordOf(task.local_fleet)
  const isForHome = task.engine === 'home' && engine === 'home' && capability === 'draft'
  return (
    isUuid(task.task_id) && isForHome && workspace_id === scope.workspaceId && task.needs_approval !== true
  )
}

const rowOf = (task: Fields): TaskRow => ({
  taskId: textOf(task.task_id),
  title: textOf(task.title).slice(0, 1000),
  description: textOf(task.description).slice(0, LONGEST_DESCRIPTION),
  engine: 'home',
  capability: 'draft',
  needsApproval: false,
})
