/** Settles an interrupted run according to the state of its lease. Nothing is drafted or published again. */
import type { LocalFleetTaskView } from '../../../types'
import { type Fields, listOf } from '../../base/json/fields'
import { deliver, phaseAfter } from './delivery'
import { isLive, matchingLease } from './lease'
import type { Operation } from './operation'
import type { Lease } from './recoveryRecord'
import { FleetFailure } from './views'

const KEPT_HISTORY = 20

/** Finishes delivering a completed draft, or records how the lease has ended. */
export async function reconcile(operation: Operation, taskId?: string): Promise<LocalFleetTaskView> {
  const { device, current } = operation.record
  if (!device || !current) return operation.view(device ? 'ready' : 'registration_required')
  demandSavedTask(operation, taskId)
  const { phase, result, completion } = current

  let status: Fields | undefined
  let lease: Lease
  try {
    status = await operation.callAboutRun('status')
    lease = ownLease(operation, status)
  } catch (failure) {
    const withoutAnswer = phase.startsWith('pending_') ? phase : 'unavailable'
    return operation.failed(failure, status ? 'blocked' : withoutAnswer)
  }

  if (lease.state === 'completed') {
    if (!completion || lease.result_hash !== completion.result_hash)
      return operation.failed(new FleetFailure('result_mismatch'), 'blocked')
    await operation.saveRun({ lease, phase: phaseAfter(completion) })
    return operation.view()
  }
  if (!isLive(operation, lease)) {
    await operation.saveRun({ lease, phase: lease.state === 'released' ? 'released' : 'blocked' })
    return operation.view()
  }
  if (phase === 'pending_release')
    return operation.refuse(
      phase,
      'The lease is still held. Release explicitly again using the same saved lease; no work will restart.',
    )
  if (!result || !completion) {
    await operation.saveRun({ lease, phase: 'blocked' })
    return operation.refuse(
      'blocked',
      'The interrupted claim is still held. Release it explicitly; the draft will not run automatically.',
    )
  }

  try {
    await operation.saveRun({ lease })
    return await deliver(operation, async publication => {
      const { ok, verified } = await operation.needs.verifyArtifact(publication)
      return ok && verified === true
    })
  } catch (failure) {
    return operation.failed(failure, phase === 'pending_completion' ? phase : 'pending_result')
  }
}

/** Gives the task back, so that another can run. */
export async function release(operation: Operation, taskId?: string): Promise<LocalFleetTaskView> {
  if (!operation.record.current) return operation.view('ready')
  demandSavedTask(operation, taskId)
  try {
    const status = await operation.callAboutRun('status')
    // The claim was refused or never arrived: there is nothing to give back.
    const wasNeverHeld = !operation.run.lease && status.token_matches === false
    const lease = wasNeverHeld ? undefined : ownLease(operation, status)
    if (lease?.state === 'completed') return await releaseCompleted(operation, lease)
    const isOver = !lease || ['expired', 'revoked', 'released'].includes(lease.state)
    await operation.saveRun({ lease: isOver ? lease : await giveBack(operation, lease), phase: 'released' })
    return operation.view()
  } catch (failure) {
    return operation.failed(failure, 'pending_release')
  }
}

async function giveBack(operation: Operation, held: Lease): Promise<Lease> {
  if (held.state !== 'active') throw new FleetFailure('invalid_response')
  await operation.saveRun({ lease: held, phase: 'pending_release' })
  const answer = await operation.callAboutRun('release', {
    lease_id: held.lease_id,
    reason: 'Explicit desktop release',
  })
  const lease = matchingLease(operation, answer, 'invalid_response')
  if (lease.state !== 'released') throw new FleetFailure('invalid_response')
  return lease
}

async function releaseCompleted(operation: Operation, lease: Lease): Promise<LocalFleetTaskView> {
  const { run, record } = operation
  const { taskId, artifactPath, result, completion } = run
  if (
    lease.outcome !== 'blocked' ||
    completion?.outcome !== 'blocked' ||
    lease.result_hash !== completion.result_hash
  )
    return operation.refuse(run.phase, 'The task already completed. Reconcile its saved result.')
  const entry = {
    taskId,
    artifactPath,
    summary: result?.summary,
    resultHash: lease.result_hash,
    outcome: 'blocked',
  }
  await operation.save({
    current: { ...run, lease, phase: 'released' },
    history: [...listOf(record.history), entry].slice(-KEPT_HISTORY),
  })
  return operation.view()
}

function ownLease(operation: Operation, status: Fields): Lease {
  if (status.token_matches !== true) throw new FleetFailure('lease_lost')
  return matchingLease(operation, status, 'lease_lost')
}

function demandSavedTask({ run }: Operation, taskId?: string): void {
  if (taskId && taskId !== run.taskId) throw new FleetFailure('task_mismatch')
}
