/**
 * One member of one project has at most one tick that may write. That tick holds the member's lease, keeps it fresh, and
 * learns through it when the person says Stop. For a script's own process: the lease ends with it.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import type { Lock } from '../../base/files/lock'
import type { Fields } from '../../base/json/fields'
import { processIdentity } from '../../base/process/processIdentity'
import { ensureKeeper } from '../../base/process/tiedChild'
import { acquireLock } from '../../projects/ownFiles'
import { memberLoopFilePath } from '../loopFiles'
import { leaseIsAbandoned } from './leaseHolder'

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
  const { root, member, maxWallSeconds, onStop } = request
  const file = memberLoopFilePath(root, member, 'lock')
  const stopIsAsked = () => existsSync(memberLoopFilePath(root, member, 'stop'))
  if (stopIsAsked()) return { acquired: false, reason: 'operator_stopped', file }

  const expiry = () => Date.now() + Math.round((maxWallSeconds + GRACE_SECONDS) * 1000)
  const lease: LeaseRecord = {
    schema: SCHEMA,
    member,
    run_id: randomUUID(),
    pid: process.pid,
    process_identity: await processIdentity(process.pid),
    keeper_pid: ensureKeeper(),
    started_at: new Date().toISOString(),
    expires_at_ms: expiry(),
  }
  const lock = await acquireLock(file, {
    record: lease,
    // A lease that can't be read may be anybody's.
    isStale: async ({ record }) => record !== null && leaseIsAbandoned(record),
  })
  if (!lock.acquired) return { acquired: false, reason: 'member_already_running', file, lease: lock.heldBy }

  const stop = new AbortController()
  if (onStop) stop.signal.addEventListener('abort', () => onStop())
  const beat = heartbeat(lock, () => ({
    ...lease,
    expires_at_ms: expiry(),
    heartbeat_at: new Date().toISOString(),
  }))
  const watcher = setInterval(() => (stopIsAsked() ? stop.abort() : beat()), WATCH_MS).unref()
  process.once('exit', lock.releaseSync)

  return {
    acquired: true,
    file,
    lease,
    isStopped: () => stop.signal.aborted || stopIsAsked(),
    stopSignal: stop.signal,
    async release() {
      clearInterval(watcher)
      await lock.release()
      process.off('exit', lock.releaseSync)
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
