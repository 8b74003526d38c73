import { acquireLock, holderHasDied } from '../../../base/files/lock'

/** No screen waits longer for a saved copy. */
export const LOCK_WAIT_MS = 1500
const ABANDONED_MS = 10_000

/** Locks a file against other copies of the application. Answers how to release it, or fails. */
export async function lockFile(path: string, waitMs = LOCK_WAIT_MS): Promise<() => Promise<void>> {
  const lock = await acquireLock(`${path}.lock`, {
    isStale: holder => holder.ageMs > ABANDONED_MS || holderHasDied(holder),
    waitMs,
    retryMs: 25,
  })
  if (!lock.acquired) throw new Error(`${path} is locked.`)
  // One that can't be renewed is taken over in time.
  const renewal = setInterval(() => lock.renew().catch(() => {}), ABANDONED_MS / 2).unref()
  return () => {
    clearInterval(renewal)
    return lock.release()
  }
}
