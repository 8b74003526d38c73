/** The last events of all calendars, one entry per account, so that removing an account removes only its own. */
import type { CalendarEvent } from '../../../../types'
import { DEFAULT_ACCOUNT, isAccountId } from '../accountId'
import { APPLE_KEY, type CalendarCacheEntry, LEGACY_CALENDAR_KEY } from './cacheFile'
import type { GoogleCacheGeneration } from './cacheState'
import { createGoogleOwnedStore, type OwnedStoreNeeds } from './ownedStore'
import { acceptLiveAccount, allowedByPolicy } from './productPolicy'

export interface CachedCalendar {
  events: CalendarEvent[]
  total: number
  /** When the oldest entry was saved. */
  updatedAt: string
  ageMs: number
  googleCached: boolean
  appleCached: boolean
}

export type GoogleCalendarCache = ReturnType<typeof createGoogleCalendarCache>

export function createGoogleCalendarCache(needs: OwnedStoreNeeds, now = Date.now) {
  const { transact, clearGoogle, ownership } = createGoogleOwnedStore('calendar', needs)

  return {
    ...ownership,

    removeGoogle: ({ generation }: { generation?: GoogleCacheGeneration | null }) => clearGoogle(generation),

    read: (maxAgeMs: number): Promise<CachedCalendar | null> =>
      transact(entries => {
        const fresh = Object.values(entries).filter(
          (entry): entry is CalendarCacheEntry =>
            'events' in entry && now() - Date.parse(entry.updatedAt) <= maxAgeMs,
        )
        const [updatedAt] = fresh.map(entry => entry.updatedAt).sort()
        if (!updatedAt) return { result: null }
        const events = fresh.flatMap(entry => entry.events)
        return {
          result: {
            events,
            total: events.length,
            updatedAt,
            ageMs: now() - Date.parse(updatedAt),
            googleCached: fresh.some(({ kind }) => kind !== 'apple-calendar'),
            appleCached: fresh.some(({ kind }) => kind === 'apple-calendar'),
          },
        }
      }),

    /**
     * Replaces all saved events. `legacy` is for a backend that names no accounts. A generation taken before asking the
     * backend confirms that the accounts are connected.
     */
    async write(
      events: CalendarEvent[],
      accounts: readonly string[],
      days: number,
      legacy = false,
      confirmed?: GoogleCacheGeneration | null,
      preserveApple = false,
    ): Promise<true | null> {
      const generation = confirmed ?? (await ownership.snapshot())
      const groups = groupEvents(events, accounts.filter(isAccountId), legacy)
      if (!generation || !groups) return null
      const named = [...groups.ofAccount.keys()]

      return transact<true>((entries, owner, policy) => {
        if (confirmed)
          for (const account of legacy ? [...named, DEFAULT_ACCOUNT] : named)
            acceptLiveAccount(policy, account)
        if (!named.every(account => allowedByPolicy(policy, account))) return null
        if (legacy && policy.removed.includes(DEFAULT_ACCOUNT)) return null

        for (const key of Object.keys(entries)) if (!(preserveApple && key === APPLE_KEY)) delete entries[key]
        const updatedAt = new Date(now()).toISOString()
        const entry = (
          accountId: string | null,
          kind: CalendarCacheEntry['kind'],
          events: CalendarEvent[],
        ) => ({ owner, accountId, kind, events, updatedAt, days })
        for (const [account, own] of groups.ofAccount)
          entries[`calendar:${account}`] = entry(account, 'calendar', own)
        if (groups.unnamed.length > 0)
          entries[LEGACY_CALENDAR_KEY] = entry(null, 'legacy-calendar', groups.unnamed)
        if (groups.apple.length > 0) entries[APPLE_KEY] = entry('local', 'apple-calendar', groups.apple)
        return { write: true, result: true }
      }, generation)
    },
  }
}

/** Null if an event's account is unknown. */
function groupEvents(events: CalendarEvent[], accounts: string[], legacy: boolean) {
  const ofAccount = new Map<string, CalendarEvent[]>(accounts.map(account => [account, []]))
  const apple: CalendarEvent[] = []
  const unnamed: CalendarEvent[] = []
  for (const event of events) {
    const accountId = event.accountId || (accounts.length === 1 ? accounts[0] : undefined)
    if (event.source === 'apple-calendar') apple.push(event)
    else if (legacy && !event.accountId) unnamed.push(event)
    else if (!isAccountId(accountId)) return null
    else ofAccount.set(accountId, [...(ofAccount.get(accountId) ?? []), { ...event, accountId }])
  }
  return { ofAccount, apple, unnamed }
}
