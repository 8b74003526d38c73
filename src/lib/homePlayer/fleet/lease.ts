/** The backend's promise that nobody else works on the task. */
import { type Fields, recordOf } from '../../base/json/fields'
import { isUuid } from '../../base/text/identifiers'
import type { Operation } from './operation'
import type { Lease } from './recoveryRecord'
import { FleetFailure } from './views'

export const LEASE_SECONDS = 300

/** The lease in an answer. Fails with `code` unless it belongs to the saved run on this device. */
export function matchingLease({ record, run, scope }: Operation, answer: Fields, code: string): Lease {
  const lease = recordOf(answer.lease)
  const owners = { business_id: scope.businessId, workspace_id: scope.workspaceId, user_id: scope.accountId }
  const matches =
    answer.ok === true &&
    lease.task_id === run.taskId &&
    lease.device_id === record.device?.id &&
    lease.engine === 'home' &&
    isUuid(lease.lease_id) &&
    (!run.lease || run.lease.lease_id === lease.lease_id) &&
    Object.entries(owners).every(([name, id]) => (lease[name] ?? id) === id)
  if (!matches) throw new FleetFailure(code)
  return lease as Lease
}

export const isLive = ({ needs }: Operation, lease?: Lease): boolean =>
  lease?.state === 'active' &&
  [lease.expires_at, lease.deadline_at].every(time => Date.parse(time) > needs.clock())

export function liveLease(operation: Operation, lease?: Lease): Lease {
  if (!lease || !isLive(operation, lease)) throw new FleetFailure('lease_expired')
  return lease
}
