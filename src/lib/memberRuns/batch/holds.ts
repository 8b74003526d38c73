/** A member whose run brought nothing rests until something new steers it, or until the hold lapses. */

import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../base/durations'
import { finiteNumber, recordOf, textOf } from '../../base/json/fields'
import { memberInputFingerprint } from './inputFingerprint'
import type { MemberResult } from './memberResult'
import type { SelectionState } from './selectionState'

const RETRY_MS = 15 * MINUTE_MS
export const QUIET_RETRY_MS = 6 * HOUR_MS
const HUMAN_GATE_RETRY_MS = 7 * DAY_MS
const CRASH_RETRY_LIMIT = 3

export interface HeldMember {
  member: string
  reason: string
  retry_at: number
}

export type RunResult = Pick<
  MemberResult,
  | 'agent_started'
  | 'ok'
  | 'useful_change'
  | 'needs_user'
  | 'reason'
  | 'wake_reason'
  | 'status'
  | 'input_fingerprint'
>

function holdOf(state: SelectionState, member: string) {
  const hold = recordOf(state.deferred[member])
  return {
    fingerprint: textOf(hold.fingerprint),
    reason: textOf(hold.reason),
    empty_runs: finiteNumber(hold.empty_runs) ?? 0,
    crash_runs: finiteNumber(hold.crash_runs) ?? 0,
    retry_at: finiteNumber(hold.retry_at) ?? 0,
  }
}

export async function deferredMember(
  root: string,
  member: string,
  state: SelectionState,
  now = Date.now(),
): Promise<HeldMember | null> {
  const { fingerprint, reason, retry_at } = holdOf(state, member)
  const isHeld = now < retry_at && fingerprint === (await memberInputFingerprint(root, member))
  return isHeld ? { member, reason, retry_at } : null
}

/** Sets or clears the member's hold in `state`. */
export async function recordSelectionResult(
  root: string,
  member: string,
  result: RunResult,
  state: SelectionState,
  now = Date.now(),
): Promise<void> {
  const { agent_started: started, ok, needs_user } = result
  if (started && ok && result.useful_change !== false) return void delete state.deferred[member]
  // The run that has the member records its own result.
  if (!started && result.reason === 'member_already_running') return

  // The inputs that the run saw: steering that came meanwhile must still read as new.
  const fingerprint = result.input_fingerprint || (await memberInputFingerprint(root, member))
  const before = holdOf(state, member)
  const isHeldLonger = before.fingerprint === fingerprint && before.retry_at > now + RETRY_MS
  if (!started && !needs_user && isHeldLonger) return

  const crashes = started && !ok ? before.crash_runs + 1 : 0
  const triesSoon = !started || (crashes > 0 && crashes < CRASH_RETRY_LIMIT)
  const restMs = triesSoon ? RETRY_MS : QUIET_RETRY_MS
  state.deferred[member] = {
    fingerprint,
    reason: result.wake_reason || result.reason || result.status,
    empty_runs: started ? before.empty_runs + 1 : 0,
    crash_runs: crashes,
    retry_at: now + (needs_user ? HUMAN_GATE_RETRY_MS : restMs),
  }
}
