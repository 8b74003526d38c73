/** The parts of a record for windows: no key, no token, no draft's bytes, and none of the backend's texts. */
import type { LocalFleetTaskView } from '../../../types'
import { codeOf } from '../../base/errors'
import type { RecoveryRecord } from './recoveryRecord'

export class FleetFailure extends Error {
  constructor(readonly code: string) {
    super(code)
  }
}

export function viewOf(
  { device, pendingCreation, current }: Partial<RecoveryRecord>,
  status: string,
  more?: Partial<LocalFleetTaskView>,
): LocalFleetTaskView {
  return {
    ok: status !== 'blocked' && status !== 'unavailable',
    status,
    tasks: [],
    ...(device && { deviceId: device.id }),
    ...(pendingCreation && { pendingCreation: { ...pendingCreation } }),
    ...(current && {
      current: {
        taskId: current.taskId,
        title: current.title,
        leaseId: current.lease?.lease_id,
        expiresAt: current.lease?.expires_at,
        state: current.phase,
        artifactPath: current.artifactPath,
        summary: current.result?.summary,
      },
    }),
    ...more,
  }
}

export const refusalOf = (record: Partial<RecoveryRecord>, status: string, error: string, code?: string) =>
  viewOf(record, status, { ok: false, error, ...(code && { code }) })

export function failureOf(record: Partial<RecoveryRecord>, failure: unknown, status = 'unavailable') {
  const code = codeOf(failure) || 'cloud_unavailable'
  return refusalOf(record, status, sentenceFor(status, code), code)
}

function sentenceFor(status: string, code: string): string {
  if (status.startsWith('pending_'))
    return 'The cloud response is uncertain. Reconcile before trying this task again.'
  if (code === 'account_changed')
    return 'The account or project connection changed. Restore it before reconciling.'
  return 'Cloud tasks are unavailable or this operation was refused. Check the saved task status before another attempt.'
}
