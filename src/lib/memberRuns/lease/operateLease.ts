/**
 * One member of one project has at most one tick that may write. That tick holds the member's lease, keeps it fresh, and
 * learns through it when the person says Stop. For a script's own process: the lease ends with it.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { acquireLock as acquireGitLock, type Lock, type LockOptions } from '../../base/files/lock'
import type { Fields } from '../../base/json/fields'
import { ensureKeeper } from '../../base/process/tiedChild'
import { acquireLock } from '../../projects/ownFiles'
import { memberLoopFilePath } from '../loopFiles'
import { identityFields, leaseIsAbandoned } from './leaseHolder'

const SCHEMA = 'nuvro.member_loop_lease.v1'
const GRACE_SECONDS = 180
const WATCH_MS = 1000
const HEARTBEAT_MS = 60_000

export interface LeaseRecord {
  schema: typeof SCHEMA
  member: string
  run_id: string
  pid: number
  process_identity: string | null
  /** The same in a form that outlasts another time zone and a change of the clock. */
  process_identity_utc: string | null
  /** Who ends the holder's engine when the holder is killed. */
  keeper_pid?: number
  started_at: string
  expires_at_ms: number
  heartbeat_at?: string
}

export interface LeaseRequest {
  root: string
  member: string
  maxWallSeconds: number
  /** A second file that a tick holds as long as the lease: another project's may share its checkout. */
  checkoutLock?: string | null
  /** Called at most once, within a second of the stop file's appearing. */
  onStop?: () => void
}

export interface OperateLease {
  acquired: true
  file: string
  /** As it was first written. */
  lease: LeaseRecord
  /** Ask before every start of an engine: `onStop` may have come while none ran. */
  isStopped(): boolean
  /** Aborted when `onStop` is called, and stays so: it cuts a wait short and reaches an engine that starts later. */
  stopSignal: AbortSignal
  release(): Promise<void>
}

export type LeaseRefusal =
  | { acquired: false; reason: 'operator_stopped'; file: string }
  | { acquired: false; reason: 'member_already_running'; file: string; lease: Fields | null }

/** Fails when the lease can't be written. */
export async function acquireOperateLease(request: LeaseRequest): Promise<OperateLease | LeaseRefusal> {
  const { root, member, maxWallSeconds, checkoutLock, onStop } = request
  const file = memberLoopFilePath(root, member, 'lock')
  const stopIsAsked = () => existsSync(memberLoopFilePath(root, member, 'stop'))
  if (stopIsAsked()) return { acquired: false, reason: 'operator_stopped', file }

  const expiry = () => Date.now() + Math.round((maxWallSeconds + GRACE_SECONDS) * 1000)
  const lease: LeaseRecord = {
    schema: SCHEMA,
    member,
    run_id: randomUUID(),
    pid: process.pid,
    ...(await identityFields(process.pid)),
    keeper_pid: ensureKeeper(),
    started_at: new Date().toISOString(),
    expires_at_ms: expiry(),
  }
  const options: LockOptions = {
    record: lease,
    // A lease that can't be read may be anybody's.
    isStale: async ({ record }) => record !== null && leaseIsAbandoned(record),
  }
  const lock = await acquireLock(file, options)
  if (!lock.acquired) return { acquired: false, reason: 'member_already_running', file, lease: lock.heldBy }
  // Where this lock can't be written, the checkout fails too, and that is told.
  const shared = checkoutLock ? await acquireGitLock(checkoutLock, options).catch(() => null) : null
  if (shared?.acquired === false) {
    await lock.release()
    return { acquired: false, reason: 'member_already_running', file, lease: shared.heldBy }
  }

  const stop = new AbortController()
  if (onStop) stop.signal.addEventListener('abort', () => onStop())
  const beat = heartbeat(lock, () => ({
    ...lease,
    expires_at_ms: expiry(),
    heartbeat_at: new Date().toISOString(),
  }))
  const watcher = setInterval(() => (stopIsAsked() ? stop.abort() : beat()), WATCH_MS).unref()
  const locks = shared ? [lock, shared] : [lock]
  function releaseSync() {
    for (const held of locks) held.releaseSync()
  }
  process.once('exit', releaseSync)

  return {
    acquired: true,
    file,
    lease,
    isStopped: () => stop.signal.aborted || stopIsAsked(),
    stopSignal: stop.signal,
    async release() {
      clearInterval(watcher)
      await Promise.all(locks.map(held => held.release()))
      process.off('exit', releaseSync)
    },
  }
}

/** Gives a function that renews the lease when that is due. */
function heartbeat(lock: Lock, freshRecord: () => LeaseRecord): () => void {
  let dueAt = Date.now() + HEARTBEAT_MS
  return () => {
    if (Date.now() < dueAt) return
    dueAt = Date.now() + HEARTBEAT_MS
    // The next one tries again, and expiry alone frees no lease.
    lock.renew(freshRecord()).catch(() => {})
  }
}
