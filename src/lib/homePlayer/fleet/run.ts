/** One task from claim to completion. A run with an unknown outcome is never started again, only settled. */
import { randomUUID } from 'node:crypto'
import type { LocalFleetTaskView } from '../../../types'
import { recordOf } from '../../base/json/fields'
import { isUuid } from '../../base/text/identifiers'
import { deliver, deliveryOf } from './delivery'
import { draftUnderLease } from './drafting'
import { isLive, LEASE_SECONDS, liveLease, matchingLease } from './lease'
import { fetchOffered, isDraftTask } from './offeredTasks'
import type { Operation } from './operation'
import { type Lease, newLeaseToken } from './recoveryRecord'
import { FleetFailure, refusalOf, viewOf } from './views'

/** What is needed to stop a run. */
export interface ActiveRun {
  stop: AbortController
  operation?: Operation
  hasDrafted?: boolean
}

export async function run(
  operation: Operation,
  taskId: string | undefined,
  active: ActiveRun,
): Promise<LocalFleetTaskView> {
  const { needs, scope } = operation
  const { signal } = active.stop
  const stoppedEarly = () =>
    operation.refuse(
      'blocked',
      'Stopped before local generation. Reconcile or release any held lease before another attempt.',
      'run_cancelled',
    )
  active.operation = operation

  const refusal = signal.aborted ? stoppedEarly() : whatIsInTheWay(operation, taskId)
  if (refusal) return refusal
  if (!isUuid(taskId) || !(await needs.homeAvailable())) throw new FleetFailure('unsupported_task')
  const offered = signal.aborted ? [] : await fetchOffered(operation)
  if (signal.aborted) return stoppedEarly()
  const task = offered?.find(row => row.taskId === taskId)
  if (!task) throw new FleetFailure('unsupported_task')

  await operation.save({
    scope,
    current: {
      taskId,
      title: task.title,
      token: newLeaseToken(),
      runId: randomUUID(),
      phase: 'pending_claim',
    },
  })
  let lease: Lease
  try {
    lease = await claim(operation)
  } catch (failure) {
    return operation.failed(failure, 'pending_claim')
  }
  if (!signal.aborted) await operation.saveRun({ lease, phase: 'running' })
  if (signal.aborted) {
    await operation.saveRun({ lease, phase: 'blocked' })
    return stoppedEarly()
  }

  const attempt = await draftUnderLease(operation, task.description, active.stop)
  active.hasDrafted = true
  if (attempt.leaseFailure || !isLive(operation, operation.run.lease)) {
    await operation.saveRun({ phase: 'blocked' })
    return operation.failed(attempt.leaseFailure ?? new FleetFailure('lease_expired'), 'blocked')
  }
  await operation.saveRun({ ...deliveryOf(operation.run, lease.lease_id, attempt), phase: 'pending_result' })
  return deliver(operation, async publication => {
    const { ok, evidence } = await needs.publishArtifact(publication)
    return ok && evidence?.verified === true && evidence.verification === 'exact_content_readback'
  }).catch(failure => operation.failed(failure, 'pending_result'))
}

/** A draft that is stopped midway is still reported, as blocked. */
export function cancel(active?: ActiveRun): LocalFleetTaskView {
  if (!active) return refusalOf({}, 'ready', 'No local draft is currently generating.', 'not_running')
  const { stop, operation, hasDrafted } = active
  if (operation && hasDrafted)
    return {
      ...operation.view(),
      code: 'draft_finished',
      error: 'Drafting has finished. Saved result delivery is continuing.',
    }
  stop.abort(new FleetFailure('run_cancelled'))
  return viewOf(operation?.record ?? {}, 'stopping')
}

function whatIsInTheWay(
  { record, view, refuse }: Operation,
  taskId?: string,
): LocalFleetTaskView | undefined {
  const { device, pendingCreation, current } = record
  if (!device) return view('registration_required')
  if (pendingCreation)
    return refuse('pending_creation', 'Confirm the pending draft creation before starting work.')
  if (!current) return undefined
  if (current.phase !== 'review' && current.phase !== 'released')
    return refuse(current.phase, 'Reconcile or release the previous task before starting another.')
  if (current.taskId === taskId)
    return refuse(current.phase, 'This task already has a saved run. It will not run again automatically.')
}

async function claim(operation: Operation): Promise<Lease> {
  const answer = await operation.callAboutRun('claim', { lease_seconds: LEASE_SECONDS, max_seconds: 600 })
  const task = recordOf(answer.task)
  if (task.task_id !== operation.run.taskId || !isDraftTask(task, operation))
    throw new FleetFailure('invalid_response')
  return liveLease(operation, matchingLease(operation, answer, 'invalid_response'))
}
