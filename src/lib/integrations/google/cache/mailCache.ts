/** The last listing of each mail view, so that the inbox shows at once, even on a bad connection. */
import type { InboxMessage } from '../../../../types'
import { DAY_MS } from '../../../base/durations'
import { finiteNumber, recordOf } from '../../../base/json/fields'
import { normalizeInboxMessages } from '../../mail/inboxRows'
import { isAccountId } from '../accountId'
import { type CacheEntries, isViewName, type MailCacheEntry } from './cacheFile'
import type { GoogleCacheGeneration } from './cacheState'
import { createGoogleOwnedStore, type OwnedStoreNeeds } from './ownedStore'
import { acceptLiveAccount, allowedByPolicy } from './productPolicy'

export const INBOX_CACHE_MAX_AGE_MS = DAY_MS

export interface MailListing {
  messages: InboxMessage[]
  total: number
  updatedAt: string
}

export interface CacheGenerations {
  mail: GoogleCacheGeneration | null
  calendar: GoogleCacheGeneration | null
}

export type GoogleMailCache = ReturnType<typeof createGoogleMailCache>

export function createGoogleMailCache(needs: OwnedStoreNeeds, now = Date.now) {
  const { transact, reconcileProducts, ownership } = createGoogleOwnedStore('gmail', needs)

  return {
    ...ownership,

    reconcileAll: (accounts: unknown, isCurrent: () => boolean, generations?: CacheGenerations) =>
      reconcileProducts(accounts, isCurrent, { gmail: generations?.mail, calendar: generations?.calendar }),

    async read(view: string, account: string): Promise<(MailListing & { ageMs: number }) | null> {
      if (!isViewName(view) || !isAccountId(account)) return null
      return transact(entries => {
        const entry = mailViews(entries)[`${account}:${view}`]
        const ageMs = now() - Date.parse(entry?.updatedAt ?? '')
        if (!entry || !(ageMs <= INBOX_CACHE_MAX_AGE_MS)) return { result: null }
        const messages = normalizeInboxMessages(entry.messages, 50)
        const total = finiteNumber(entry.total) ?? messages.length
        return { result: { messages, total, updatedAt: entry.updatedAt, ageMs } }
      })
    },

    /** A generation taken before asking the backend confirms that the account is connected. */
    async write(
      view: string,
      listing: MailListing,
      account: string,
      confirmed?: GoogleCacheGeneration | null,
    ) {
      if (!isViewName(view) || !isAccountId(account)) return null
      const generation = confirmed ?? (await ownership.snapshot(account))
      if (!generation) return null
      const { messages, total, updatedAt } = listing
      return transact(
        (entries, owner, policy) => {
          if (confirmed) acceptLiveAccount(policy, account)
          if (!allowedByPolicy(policy, account)) return null
          entries[`${account}:${view}`] = { owner, accountId: account, view, messages, total, updatedAt }
          return { write: true, result: true }
        },
        generation,
        [account],
      )
    },

    /** Removes a message from every view of the account. */
    async prune(id: string, account: string, taken?: GoogleCacheGeneration | null) {
      if (!isAccountId(account)) return null
      const generation = taken ?? (await ownership.snapshot(account))
      if (!generation) return null
      return transact(
        entries => {
          let write = false
          for (const entry of Object.values(mailViews(entries))) {
            const messages = entry.messages.filter(message => recordOf(message).id !== id)
            if (entry.accountId !== account || messages.length === entry.messages.length) continue
            entry.messages = messages
            entry.total = Math.max(0, (finiteNumber(entry.total) || messages.length + 1) - 1)
            write = true
          }
          return { write, result: write }
        },
        generation,
        [account],
      )
    },

    /** Every view of every account, however old. */
    home: () => transact(entries => ({ result: { views: mailViews(entries) } })),
  }
}

const mailViews = (entries: CacheEntries): Record<string, MailCacheEntry> =>
  Object.fromEntries(
    Object.entries(entries).flatMap(([key, entry]) => ('messages' in entry ? [[key, entry]] : [])),
  )
