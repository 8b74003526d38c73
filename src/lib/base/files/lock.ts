/**
 * A lock or lease that holds across processes: a file with a record of its holder. It appears whole, a stale one is taken
 * over by exactly one, and only its holder renews or removes it. What the record says and when it is stale is the
 * caller's rule.
 *
 * A free lock is won by creating its name. Every change of a lock that exists is a look followed by an act, so it happens
 * under a second, short lock beside it: the guard.
 */
import { readFileSync, rmSync, statSync } from 'node:fs'
import { mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { codeOf, ifMissing } from '../errors'
import type { Fields } from '../json/fields'
import { isRecord, jsonOf } from '../json/json'
import { isPidAlive } from '../process/processIdentity'
import { createWhole } from './createWhole'
import { writeFileAtomic } from './writeFileAtomic'

/** A guard is held for a few file operations. Its age matters only when a dead holder's id has gone to another process. */
const GUARD_STALE_MS = 60_000
const GUARD_WAIT_MS = 5000

export interface Holder {
  /** Null when what the lock holds is no JSON record. */
  record: Fields | null
  /** Since it was taken or last renewed. */
  ageMs: number
}

export interface LockOptions {
  /** Whether the lock that is there may be taken over; `holderHasDied` for one. */
  isStale: (holder: Holder) => boolean | Promise<boolean>
  /** By default `{ pid }`. */
  record?: object
  /** How long to try while another holds it. By default there is one try. */
  waitMs?: number
  retryMs?: number
  /** Makes the lock a folder, with the record in a file of this name. It is empty for a moment: judge it by its age. */
  recordFile?: string
}

export interface Lock {
  acquired: true
  /** Makes it young again, with a new record if one is given. False when it is no longer this holder's. */
  renew(record?: object): Promise<boolean>
  /** Leaves a lock alone that another has taken over. Never fails: one that stays behind goes stale. */
  release(): Promise<void>
  /** For an exit handler, which can't wait for the guard. */
  releaseSync(): void
}

export interface LockRefusal {
  acquired: false
  /** The record of whoever has it, where it could be read. */
  heldBy: Fields | null
}

/** Fails only when the lock can't be written or read. */
export async function acquireLock(path: string, options: LockOptions): Promise<Lock | LockRefusal> {
  const { isStale, record = { pid: process.pid }, waitMs = 0, retryMs = 20, recordFile } = options
  const place = { path, recordPath: recordFile ? join(path, recordFile) : path }
  const text = JSON.stringify(record)
  const giveUpAt = performance.now() + waitMs
  await mkdir(dirname(path), { recursive: true })

  for (;;) {
    const found = await look(place)
    let own: Sighting | undefined
    if (!found) own = await claim(place, text)
    else if (await isStale(holderOf(found))) own = await takeOver(place, found, text)
    if (own) return hold(place, own)
    if (performance.now() >= giveUpAt) {
      const winner = await look(place)
      return { acquired: false, heldBy: winner ? holderOf(winner).record : null }
    }
    await pause(retryMs)
  }
}

/** Runs the work as the lock's holder and releases it, however the work ends. */
export async function withLock<Value>(
  path: string,
  options: LockOptions,
  work: (lock: Lock) => Value | Promise<Value>,
): Promise<{ acquired: true; value: Value } | LockRefusal> {
  const lock = await acquireLock(path, options)
  if (!lock.acquired) return lock
  try {
    return { acquired: true, value: await work(lock) }
  } finally {
    await lock.release()
  }
}

/** The record names a process that no longer runs. A record that can't be read proves nothing. */
export const holderHasDied = ({ record }: Holder): boolean =>
  typeof record?.pid === 'number' && !isPidAlive(record.pid)

interface Place {
  path: string
  /** The path itself, unless the lock is a folder. */
  recordPath: string
}

/** Tells one holding of a lock from another, even where the records are alike. */
interface Sighting {
  text: string
  modifiedAt: number
}

function hold(place: Place, taken: Sighting): Lock {
  let own: Sighting | undefined = taken

  function releaseSync() {
    try {
      const text = readFileSync(place.recordPath, 'utf8')
      const modifiedAt = statSync(place.path).mtimeMs
      if (isSame(own, { text, modifiedAt })) rmSync(place.path, { recursive: true })
    } catch {
      // The lock is gone, or stays until it is stale.
    }
    own = undefined
  }

  return {
    acquired: true,
    releaseSync,
    renew: record =>
      guarded(place, async () => {
        if (!isSame(own, await look(place))) return false
        await writeFileAtomic(place.recordPath, record ? JSON.stringify(record) : own.text)
        own = await look(place)
        return true
      }),
    release: () =>
      guarded(place, async () => {
        if (isSame(own, await look(place))) await remove(place)
        own = undefined
        // A full disk has no room for the guard, and must not keep the lock held.
      }).catch(releaseSync),
  }
}

function takeOver(place: Place, stale: Sighting, text: string): Promise<Sighting | undefined> {
  return guarded(place, async () => {
    const found = await look(place)
    if (found && !isSame(found, stale)) return undefined
    if (found) await remove(place)
    return claim(place, text)
  })
}

/** The guard is a lock like any other, so one that a killed process left is taken over in the same safe way. */
async function guarded<Value>({ path }: Place, work: () => Promise<Value>): Promise<Value> {
  const guard = await acquireLock(`${path}.guard`, {
    isStale: holder => holderHasDied(holder) || holder.ageMs > GUARD_STALE_MS,
    waitMs: GUARD_WAIT_MS,
    retryMs: 5,
  })
  if (!guard.acquired) throw new Error(`${path} is being changed by another process.`)
  return work().finally(guard.releaseSync)
}

/** Undefined when another was faster. */
async function claim(place: Place, text: string): Promise<Sighting | undefined> {
  try {
    await (place.recordPath === place.path ? createWhole(place.path, text) : createFolder(place, text))
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return undefined
    throw error
  }
  const found = await look(place)
  return found?.text === text ? found : undefined
}

async function createFolder(place: Place, text: string): Promise<void> {
  await mkdir(place.path)
  await writeFile(place.recordPath, text).catch(async error => {
    await remove(place)
    throw error
  })
}

async function look({ path, recordPath }: Place): Promise<Sighting | undefined> {
  // The text first: a lock that changes hands in between then looks young, never old.
  const text = (await readFile(recordPath, 'utf8').catch(ifMissing)) ?? ''
  const stats = await stat(path).catch(ifMissing)
  return stats && { text, modifiedAt: stats.mtimeMs }
}

const remove = ({ path }: Place) => rm(path, { recursive: true, force: true })

const isSame = (one: Sighting | undefined, other: Sighting | undefined): one is Sighting =>
  one !== undefined && one.text === other?.text && one.modifiedAt === other.modifiedAt

function holderOf({ text, modifiedAt }: Sighting): Holder {
  const record = jsonOf(text)
  return { record: isRecord(record) ? record : null, ageMs: Date.now() - modifiedAt }
}
