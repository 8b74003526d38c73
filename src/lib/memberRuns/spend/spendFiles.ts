import type { Lock } from '../../base/files/lock'
import { acquireLock } from '../../projects/ownFiles'
import { memberLoopFilePath } from '../loopFiles'

const SPEND_LEASE_WAIT_MS = 2000
const SPEND_LEASE_POLL_MS = 40
const SPEND_LEASE_STALE_MS = 30_000

/** A slug as the ledger's file names have it; empty when nothing is left. */
export const cleanSlug = (slug: string): string =>
  slug
    .trim()
    .toLowerCase()
    .replace(/[^\w-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 80)

export const spendPath = (root: string, slug: string): string =>
  memberLoopFilePath(root, cleanSlug(slug), 'spend')

export const spendLeasePath = (root: string, slug: string): string =>
  spendPath(root, slug).replace(/json$/, 'lock')

/** The right to change a member's ledger, across processes. Null when another keeps it for too long. */
export async function acquireSpendLease(root: string, slug: string): Promise<Lock | null> {
  const lease = await acquireLock(spendLeasePath(root, slug), {
    recordFile: 'owner.json',
    record: { pid: process.pid, at: new Date().toISOString() },
    isStale: ({ ageMs }) => ageMs > SPEND_LEASE_STALE_MS,
    waitMs: SPEND_LEASE_WAIT_MS,
    retryMs: SPEND_LEASE_POLL_MS,
  })
  return lease.acquired ? lease : null
}
