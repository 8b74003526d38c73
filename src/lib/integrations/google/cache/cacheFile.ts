/** The format of a file of saved copies, and the rule for whether a copy is still valid. */
import type { CalendarEvent } from '../../../../types'
import { type Fields, recordOf } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { DEFAULT_ACCOUNT, isAccountId } from '../accountId'
import { type CachedProduct, type GoogleOwnerRecord, isOwner } from './ownerRecord'
import { isHeld } from './productPolicy'

const SCHEMA = 'tarquen.google-cache.v2'

export const LEGACY_CALENDAR_KEY = 'legacy-calendar'
export const APPLE_KEY = 'apple:local'

interface OwnedEntry {
  owner: string
  updatedAt: string
  /** The state of the account when the copy was written. */
  googleState?: { incarnation: string; counter: number }
}

export interface MailCacheEntry extends OwnedEntry {
  accountId: string
  view: string
  messages: unknown[]
  total?: unknown
}

export interface CalendarCacheEntry extends OwnedEntry {
  accountId: string | null
  kind: 'calendar' | 'legacy-calendar' | 'apple-calendar'
  events: CalendarEvent[]
  days: number
}

export type CacheEntry = MailCacheEntry | CalendarCacheEntry
export type CacheEntries = Record<string, CacheEntry>
type Partitions = Record<string, { entries: CacheEntries }>

export const isViewName = (value: unknown) => typeof value === 'string' && /^[a-z0-9_-]{1,40}$/.test(value)

/** Reads all valid entries. `needsRepair` means that there were others. */
export function parseCacheFile(text: string | undefined): { owners: Partitions; needsRepair: boolean } {
  const { schema, owners: stored } = recordOf(jsonOf(text ?? ''))
  if (schema !== SCHEMA || !isRecord(stored)) return { owners: {}, needsRepair: text !== undefined }
  const owners = discardUnownedEntries(stored)
  return { owners, needsRepair: JSON.stringify(owners) !== JSON.stringify(stored) }
}

export const formatCacheFile = (owners: Partitions) => JSON.stringify({ schema: SCHEMA, owners }, null, 2)

/** The state to store with a new copy. Apple's calendar belongs to no Google account. */
export function googleStateOf(entry: CacheEntry, record: GoogleOwnerRecord, product: CachedProduct) {
  const account = policyAccountOf(entry)
  if (!account) return undefined
  return { incarnation: record.incarnation, counter: record[product].versions[account] ?? 0 }
}

export function isLive(entry: CacheEntry, record: GoogleOwnerRecord, product: CachedProduct): boolean {
  const account = policyAccountOf(entry)
  if (!account) return true
  const policy = record[product]
  return (
    !policy.removed.includes(account) &&
    !isHeld(policy, account) &&
    entry.googleState?.incarnation === record.incarnation &&
    entry.googleState.counter === (policy.versions[account] ?? 0)
  )
}

const policyAccountOf = (entry: CacheEntry) =>
  'kind' in entry && entry.kind === 'apple-calendar' ? undefined : (entry.accountId ?? DEFAULT_ACCOUNT)

function discardUnownedEntries(stored: Fields): Partitions {
  const owners: Partitions = {}
  for (const [owner, partition] of Object.entries(stored)) {
    const { entries } = recordOf(partition)
    if (!isOwner(owner) || !isRecord(entries)) continue
    const sound = Object.entries(entries).flatMap(([key, entry]) => {
      const kept = isRecord(entry) && entry.owner === owner && inShape(key, entry)
      return kept ? [[key, kept]] : []
    })
    owners[owner] = { entries: Object.fromEntries(sound) }
  }
  return owners
}

/** The entry without events that don't belong to it; undefined if its shape is unknown. */
function inShape(key: string, entry: Fields): Fields | undefined {
  const { kind, accountId, view, messages, events } = entry
  if (isAccountId(accountId) && isViewName(view) && key === `${accountId}:${view}` && Array.isArray(messages))
    return entry
  if (!Array.isArray(events)) return undefined

  const keeping = (belongs: (event: Fields) => boolean) => ({
    ...entry,
    events: events.filter(event => belongs(recordOf(event))),
  })
  if (kind === 'calendar' && isAccountId(accountId) && key === `calendar:${accountId}`)
    return keeping(event => event.source === 'google-calendar' && event.accountId === accountId)
  if (kind === 'legacy-calendar' && accountId === null && key === LEGACY_CALENDAR_KEY)
    return keeping(event => event.source === 'google-calendar' && !event.accountId)
  if (kind === 'apple-calendar' && accountId === 'local' && key === APPLE_KEY)
    return keeping(event => event.source === 'apple-calendar')
  return undefined
}
