/** The events that change accounts' counters: a connect, the start and end of a removal, and the backend's list. */
import { DEFAULT_ACCOUNT, isAccountId } from '../accountId'
import type { GoogleCacheGeneration, GoogleCacheState, RunFacts } from './cacheState'
import {
  byAccount,
  CACHED_PRODUCTS,
  type CachedProduct,
  compareEvents,
  eventStamp,
  type GoogleEventStamp,
  type GoogleOwnerRecord,
  type GoogleProductPolicy,
} from './ownerRecord'
import {
  advanceAccount,
  areListedAccounts,
  connectedInList,
  holdAccount,
  knownAccounts,
  type ListedAccount,
  reconcileAccounts,
  releaseAccount,
} from './productPolicy'
import { receiptSuperseded } from './removalMarkers'

/** Records an event whatever the state of the owner's record. */
const ALWAYS = { create: true, allowQuarantine: true }

export type Generations = Partial<Record<CachedProduct, GoogleCacheGeneration | null>>

export function createAccountEvents(state: GoogleCacheState) {
  return {
    async recordEvents(account: string, products: readonly string[], removed: boolean): Promise<boolean> {
      if (!isAccountId(account)) return false
      const stamp = eventStamp()
      const isRecorded = await state.run((record, { removals }) => {
        for (const product of CACHED_PRODUCTS.filter(product => products.includes(product))) {
          advanceAccount(record[product], account, removed, stamp)
          for (const removal of removals)
            if (receiptSuperseded(removal, record, product))
              releaseAccount(record[product], account, removal.token)
        }
        return { write: true, result: true }
      }, ALWAYS)
      return isRecorded ?? false
    },

    /** From now on, no copies of the account's products are read or written. */
    async beginMutation(account: string, products: CachedProduct[]): Promise<string | null> {
      const token = await state.createMarker(account, products)
      if (!token) return null
      // If this fails, the marker alone blocks the account.
      await state.run((record, { removals }) => {
        const started = removals.find(removal => removal.token === token)?.started ?? eventStamp()
        const { pid } = process
        record.intents[token] = {
          account,
          products,
          pid,
          startedAt: started.wall,
          started,
          status: 'pending',
        }
        for (const product of products) holdAccount(record[product], account, token)
        return { write: true, result: true }
      }, ALWAYS)
      return token
    },

    markMutation: state.markMarker,

    async finishMutation(
      account: string,
      products: CachedProduct[],
      token: string,
      removedProducts: CachedProduct[],
      stamp?: GoogleEventStamp,
    ): Promise<boolean> {
      if (!isAccountId(account)) return false
      const isFinished = await state.run((record, { owner }) => {
        for (const product of products) releaseAccount(record[product], account, token)
        for (const product of removedProducts) advanceAccount(record[product], account, true, stamp)
        delete record.resolved[token]
        delete record.intents[token]
        const afterCommit = () => state.removeMarker(owner, token)
        return { write: true, result: true, afterCommit, removesMarker: true }
      }, ALWAYS)
      return isFinished ?? false
    },

    /** Compares the products in `generations` with the backend's list, after which the record is trusted. */
    async reconcile(accounts: unknown, isCurrent: () => boolean, generations: Generations) {
      if (!isCurrent() || !areListedAccounts(accounts)) return null
      const stamp = eventStamp()
      const products = CACHED_PRODUCTS.filter(product => product in generations)
      return state.run(
        (record, facts) => {
          const hasMoved = products.some(product => {
            const before = generations[product]
            return before && !before.missing && !matchesSnapshot(record[product], facts.owner, before)
          })
          if (hasMoved || !isCurrent()) return null
          for (const product of products) reconcileProduct(record, product, accounts, facts, stamp)
          return { result: true, clearMarkers: settleRemovals(record, products, facts) }
        },
        { bootstrap: true, expected: generations.gmail ?? generations.calendar },
      )
    },

    /** Counts every account of the product as removed. Returns the new generation. */
    async clearGoogle(product: CachedProduct, generation?: GoogleCacheGeneration | null) {
      if (!generation?.trusted) return null
      return state.run<GoogleCacheGeneration>(
        ({ trusted, incarnation, [product]: policy }, { owner }) => {
          if (!trusted || !matchesSnapshot(policy, owner, generation)) return null
          for (const account of new Set([DEFAULT_ACCOUNT, ...knownAccounts(policy)]))
            advanceAccount(policy, account, true)
          const { versions, pending } = policy
          return { write: true, result: { owner, incarnation, trusted, versions, pending } }
        },
        { expected: generation },
      )
    },
  }
}

/** Whether these accounts, or all, are unchanged since the generation was taken. */
export function matchesSnapshot(
  policy: GoogleProductPolicy,
  owner: string,
  generation: GoogleCacheGeneration,
  accounts?: string[],
): boolean {
  const { versions, pending = byAccount<string[]>() } = generation
  const compared = accounts ?? [versions, pending, policy.versions, policy.pending].flatMap(Object.keys)
  return (
    generation.owner === owner &&
    compared.every(
      account =>
        (versions[account] ?? 0) === (policy.versions[account] ?? 0) &&
        String(pending[account] ?? '') === String(policy.pending[account] ?? ''),
    )
  )
}

function reconcileProduct(
  record: GoogleOwnerRecord,
  product: CachedProduct,
  accounts: ListedAccount[],
  { removals }: RunFacts,
  now: GoogleEventStamp,
): void {
  const policy = record[product]
  const unsettled = removals.filter(
    removal => removal.products.includes(product) && !receiptSuperseded(removal, record, product),
  )
  policy.pending = byAccount()
  for (const { active, account, token } of unsettled) if (active) holdAccount(policy, account, token)
  reconcileAccounts(policy, product, accounts)
  // The outcome of these removals is unknown. Such an account may have been connected again, so its copies are dropped.
  for (const { active, account, stamp = now } of unsettled)
    if (!active && connectedInList(accounts, account, product) && compareEvents(stamp, now) <= 0)
      advanceAccount(policy, account, false, { ...now })
}

/** Returns the marker files that are no longer needed. */
function settleRemovals(record: GoogleOwnerRecord, products: CachedProduct[], facts: RunFacts): string[] {
  const cleared = products.length === CACHED_PRODUCTS.length ? [...facts.invalid] : []
  for (const removal of facts.removals.filter(({ active }) => !active)) {
    const { token } = removal
    const resolved = [...new Set([...(record.resolved[token] ?? []), ...products])]
    record.resolved[token] = resolved
    if (!removal.products.every(product => resolved.includes(product))) continue
    if (removal.orphan) {
      delete record.intents[token]
      delete record.resolved[token]
    } else cleared.push(removal.name)
  }
  return cleared
}
