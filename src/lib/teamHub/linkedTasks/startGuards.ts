/** Keeps a task from being started twice, or while somebody else holds it. */
import type { Result } from '../../../types'
import { recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'

/** To be called before anything that waits. The caller takes the id out of `starting` when its attempt has ended. */
export function reserveTeamHubLinkedTaskStart(
  threadId: string,
  starting: Set<string>,
  requestIdByThread: Readonly<Record<string, unknown>>,
  running: ReadonlySet<string>,
): boolean {
  if (starting.has(threadId) || Object.hasOwn(requestIdByThread, threadId) || running.has(threadId))
    return false
  starting.add(threadId)
  return true
}

/** A task that its owner holds already may be started again. */
export function linkedTaskClaimAllowsStart(claim: Result | null | undefined, owner: string): boolean {
  if (claim?.ok) return true
  const { reason, claimed_by } = recordOf(jsonOf(claim?.error ?? ''))
  return reason === 'already_claimed' && claimed_by === owner
}
