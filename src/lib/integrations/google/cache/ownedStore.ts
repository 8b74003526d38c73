/**
 * A file of copies that belong to one person and one Google account each. Even a read is a transaction: the state's
 * lock first and the file's second; the state is written first and the file second. It works only inside a guarded
 * Google action, and returns null in every doubtful case.
 */
import { readFile } from 'node:fs/promises'
import { inFileQueue, type QueueFileOperation } from '../../../base/files/fileQueue'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { createAccountEvents, matchesSnapshot } from './accountEvents'
import { type CacheEntries, formatCacheFile, googleStateOf, isLive, parseCacheFile } from './cacheFile'
import type { GoogleCacheGeneration, GoogleCacheState } from './cacheState'
import { LOCK_WAIT_MS, lockFile } from './fileLock'
import type { CachedProduct, GoogleOwnerRecord, GoogleProductPolicy } from './ownerRecord'
import { isHeld } from './productPolicy'

export interface OwnedStoreNeeds {
  state: GoogleCacheState
  filePath: string
  queueFileOperation: QueueFileOperation
}

/** Edits the owner's valid entries, and perhaps the policy, in place. */
type Change<Value> = (
  entries: CacheEntries,
  owner: string,
  policy: GoogleProductPolicy,
) => { write?: boolean; result: Value } | null

export function createGoogleOwnedStore(product: CachedProduct, needs: OwnedStoreNeeds) {
  const { state, filePath, queueFileOperation } = needs
  const { reconcile, clearGoogle, ...events } = createAccountEvents(state)

  /** With a generation, `accounts`, or else all, must be unchanged since then. */
  async function transact<Value>(
    change: Change<Value>,
    generation?: GoogleCacheGeneration,
    accounts?: string[],
  ): Promise<Value | null> {
    let isOver = false
    let release: (() => Promise<void>) | undefined

    async function lockAndRead() {
      if (isOver) return null
      const unlock = await lockFile(filePath)
      if (isOver) return unlock().then(() => null)
      release = unlock
      // Unreadable copies count as missing.
      return parseCacheFile(await readFile(filePath, 'utf8').catch(() => undefined))
    }

    const result = await state.run(
      async (record, { owner }) => {
        const policy = record[product]
        if (!record.trusted) return null
        if (generation && !(generation.trusted && matchesSnapshot(policy, owner, generation, accounts)))
          return null
        const file = await orNullAfter(LOCK_WAIT_MS, inFileQueue(queueFileOperation, filePath, lockAndRead))
        if (!file) return null

        const policyBefore = JSON.stringify(policy)
        const { entries, outcome } = applyChange(change, file.owners[owner]?.entries ?? {}, record, owner)
        if (!outcome || (outcome.write && isHeld(policy))) return null
        const save = () =>
          writeFileAtomic(filePath, formatCacheFile({ ...file.owners, [owner]: { entries } }), {
            mode: 0o600,
          })
        return {
          result: outcome.result,
          write: JSON.stringify(policy) !== policyBefore,
          afterCommit: outcome.write || file.needsRepair ? save : undefined,
        }
      },
      { expected: generation },
    )
    isOver = true
    await release?.()
    return result
  }

  /** The change sees only valid entries, and those that it edits get their account's new state. */
  function applyChange<Value>(
    change: Change<Value>,
    stored: CacheEntries,
    record: GoogleOwnerRecord,
    owner: string,
  ) {
    const live = Object.entries(stored).filter(([, entry]) => isLive(entry, record, product))
    const before = new Map(live.map(([key, entry]) => [key, JSON.stringify(entry)]))
    const entries = Object.fromEntries(live)
    const outcome = change(entries, owner, record[product])
    for (const [key, entry] of Object.entries(entries))
      if (JSON.stringify(entry) !== before.get(key)) entry.googleState = googleStateOf(entry, record, product)
    return { entries, outcome }
  }

  return {
    transact,
    reconcileProducts: reconcile,
    clearGoogle: (generation?: GoogleCacheGeneration | null) => clearGoogle(product, generation),

    /** Offered by both caches unchanged. */
    ownership: {
      ...events,
      removeAccount: (account: string) => events.recordEvents(account, [product], true),
      connectAccount: (account: string) => events.recordEvents(account, [product], false),
      reconcile: (accounts: unknown, isCurrent: () => boolean, generation?: GoogleCacheGeneration | null) =>
        reconcile(accounts, isCurrent, { [product]: generation }),
      snapshot: (account?: string) => state.snapshot(product, account),

      /** Whether the account, or else any, is unchanged since the generation. */
      async current(
        generation: GoogleCacheGeneration | null | undefined,
        account?: string,
      ): Promise<boolean> {
        if (!generation) return false
        const isCurrent = await state.run(
          ({ [product]: policy }, { owner }) => ({
            result:
              matchesSnapshot(policy, owner, generation, account ? [account] : undefined) &&
              !isHeld(policy, account),
          }),
          {
            expected: generation,
            allowQuarantine: true,
            withoutRecord: ({ invalid, removals }) =>
              invalid.length === 0 &&
              !removals.some(
                removal =>
                  removal.status !== 'aborted' &&
                  removal.products.includes(product) &&
                  (!account || removal.account === account),
              ),
          },
        )
        return isCurrent ?? false
      },
    },
  }
}

function orNullAfter<Value>(ms: number, work: Promise<Value>): Promise<Value | null> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, ms, null)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
