import { acquireLock, holderHasDied } from '../../../base/files/lock'

/** The longest time that a screen waits for a saved copy. */
export const LOCK_WAIT_MS = 1500
const ABANDONED_MS = 10_000

/** Locks a file against other copies of the application. Returns the function that releases it, or fails. */
export async function lockFile(path: string, waitMs = LOCK_WAIT_MS): Promise<() => Promise<void>> {
  const lock = await acquireLock(`${path}.lock`, {
    isStale: holder => holder.ageMs > ABANDONED_MS || holderHasDied(holder),
    waitMs,
    retryMs: 25,
  })
  if (!lock.acquired) throw new Error(`${path} is locked.`)
  // If renewing fails, others can take the lock after a while.
  const renewal = setInterval(() => lock.renew().catch(() => {}), ABANDONED_MS / 2).unref()
  return () => {
    clearInterval(renewal)
    return lock.release()
  }
}
