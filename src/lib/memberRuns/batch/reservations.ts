/**
 * A batch reserves a member from the check of its hold until the next hold is saved. The member's lease ends sooner, and
 * in between another batch would run it again on the same inputs.
 */
import { randomUUID } from 'node:crypto'
import { type Fields, finiteNumber, firstText, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { isAnotherProcess, isPidAlive } from '../../base/process/processIdentity'
import { readJsonStrict } from '../../projects/ownFiles'
import { identityFields } from '../lease/leaseHolder'
import { memberLoopFilePath } from '../loopFiles'
import {
  deferredMember,
  type HeldMember,
  QUIET_RETRY_MS,
  type RunResult,
  recordSelectionResult,
} from './holds'
import { memberInputFingerprint } from './inputFingerprint'
import { type SelectionState, withSelectionLock, writeSelectionState } from './selectionState'

/** How long a reservation holds that can't be tied to a living process. */
const UNKNOWN_RESERVATION_MS = QUIET_RETRY_MS

type Taken = 'member_reserved' | 'member_already_running'

export type Reservation =
  | { reserved: true; token: string; input_fingerprint: string }
  | { reserved: false; reason: 'held'; held: HeldMember }
  | { reserved: false; reason: Taken }

export interface Commit {
  token: string
  roster: string[]
  /** The members that the batch has run so far. */
  picked: string[]
  cursor: number
  now?: number
}

let ownIdentity: Awaited<ReturnType<typeof identityFields>> | undefined

export async function reserveSelection(root: string, member: string, now = Date.now()): Promise<Reservation> {
  if (!ownIdentity?.process_identity) ownIdentity = await identityFields(process.pid)
  return withSelectionLock(root, async state => {
    const held = await deferredMember(root, member, state, now)
    if (held) return { reserved: false, reason: 'held', held }

    const other = state.reservations[member]
    if (isRecord(other)) {
      // Without a process or a time, it begins to age now.
      if (!Number.isInteger(other.pid) && finiteNumber(other.reserved_at_ms) === null) {
        other.reserved_at_ms = now
        await writeSelectionState(root, state)
      }
      const reason = await whyTaken(root, member, other, now)
      if (reason) return { reserved: false, reason }
    }

    const own = { token: randomUUID(), input_fingerprint: await memberInputFingerprint(root, member) }
    state.reservations[member] = { ...own, pid: process.pid, ...ownIdentity, reserved_at_ms: now }
    await writeSelectionState(root, state)
    return { reserved: true, ...own }
  })
}

/** Changes nothing once another batch has taken the reservation over. */
export function commitSelectionResult(root: string, member: string, result: RunResult, commit: Commit) {
  return withSelectionLock(root, async state => {
    if (!dropReservation(state, member, commit.token)) return
    await recordSelectionResult(root, member, result, state, commit.now)
    await writeSelectionState(root, { ...state, cursor: commit.cursor }, commit.roster, commit.picked)
  })
}

/** For a run that gave no result. */
export function releaseSelection(root: string, member: string, token: string): Promise<void> {
  return withSelectionLock(root, async state => {
    if (dropReservation(state, member, token)) await writeSelectionState(root, state)
  })
}

const dropReservation = ({ reservations }: SelectionState, member: string, token: string): boolean =>
  recordOf(reservations[member]).token === token && delete reservations[member]

async function whyTaken(root: string, member: string, other: Fields, now: number): Promise<Taken | null> {
  if (!Number.isInteger(other.pid)) return isRecent(other, now) ? 'member_reserved' : null
  if (await ownerAlive(other, now)) return 'member_reserved'
  // A tick outlives the batch that started it.
  return (await operateLeaseLive(root, member, now)) ? 'member_already_running' : null
}

async function operateLeaseLive(root: string, member: string, now: number): Promise<boolean> {
  const lease = await readJsonStrict(memberLoopFilePath(root, member, 'lock'))
  return !lease.ok || (!lease.missing && ownerAlive(recordOf(lease.json), now))
}

async function ownerAlive(owner: Fields, now: number): Promise<boolean> {
  if (!isPidAlive(owner.pid)) return false
  const identity = firstText(owner, ['process_identity_utc', 'process_identity'])
  if (identity) return !(await isAnotherProcess(owner.pid, identity))
  const expiresAt = finiteNumber(owner.expires_at_ms)
  return expiresAt === null ? isRecent(owner, now) : expiresAt > now
}

const isRecent = ({ reserved_at_ms }: Fields, now: number): boolean =>
  now - (finiteNumber(reserved_at_ms) ?? -Infinity) < UNKNOWN_RESERVATION_MS
