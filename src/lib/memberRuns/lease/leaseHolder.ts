import { setTimeout as pause } from 'node:timers/promises'
import { type Fields, finiteNumber, firstText } from '../../base/json/fields'
import {
  isAnotherProcess,
  isPidAlive,
  localProcessIdentity,
  processCommandLine,
  processIdentity,
} from '../../base/process/processIdentity'

/** The operate script, or the command-line tool's own member loop. */
const MEMBER_RUN = /member-operate(\.[cm]?[jt]s\b|\s|$)|\bmember\s+loop\b/

/** A keeper needs about a second. After this time, its id belongs to another process. */
const KEEPER_WAIT_MS = 10_000

/** Programs outside know the first. The second stays the same, whatever becomes of the clock and the time zone. */
export const identityFields = async (pid: number) => ({
  process_identity: await localProcessIdentity(pid),
  process_identity_utc: await processIdentity(pid),
})

/** A quick look, without the process list. The time counts, as a killed holder's id may be another process's by now. */
export const isLeaseCurrent = (lease: Fields, now = Date.now()): boolean =>
  (finiteNumber(lease.expires_at_ms) ?? 0) > now && isPidAlive(lease.pid)

/** A killed holder's engine lives a moment longer, in the worktree that the next holder resumes: this waits for its end. */
export async function leaseIsAbandoned(lease: Fields): Promise<boolean> {
  if (await leaseHolderIsAlive(lease)) return false
  const giveUpAt = performance.now() + KEEPER_WAIT_MS
  while (isPidAlive(lease.keeper_pid) && performance.now() < giveUpAt) await pause(25)
  return true
}

/**
 * Whether the process that wrote a lease still runs. A living process keeps it until it is proved to be another: the
 * process list may fail on a busy machine, and can't be read at all inside the background sandbox.
 */
export async function leaseHolderIsAlive(lease: Fields): Promise<boolean> {
  const pid = finiteNumber(lease.pid)
  if (!isPidAlive(pid)) return false
  const identity = firstText(lease, ['process_identity_utc', 'process_identity'])
  if (identity) return !(await isAnotherProcess(pid, identity))
  if ((finiteNumber(lease.expires_at_ms) ?? 0) > Date.now()) return true
  const commandLine = await processCommandLine(pid)
  return commandLine === null || MEMBER_RUN.test(commandLine)
}
