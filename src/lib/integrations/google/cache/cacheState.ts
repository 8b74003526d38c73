/**
 * The only file that tells whose copies of Google data may be shown or written. The mail and the calendar cache share
 * it, and so do all copies of the application. Every use is one locked step, `run`; nothing here throws.
 */
import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { recordOf } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { sha256 } from '../../../base/sha256'
import { isAccountId } from '../accountId'
import type { GoogleSessionGuard } from '../sessionGuard'
import { LOCK_WAIT_MS, lockFile } from './fileLock'
import {
  byAccount,
  type CachedProduct,
  eventStamp,
  type GoogleEventStamp,
  type GoogleOwnerRecord,
  isOwner,
  newOwnerRecord,
  readOwnerRecord,
} from './ownerRecord'
import { holdAccount, releaseAccount } from './productPolicy'
import {
  createRemovalMarkers,
  type Markers,
  markerKeyOf,
  type RemovalOutcome,
  receiptSuperseded,
} from './removalMarkers'

const SCHEMA = 'tarquen.google-events.v1'

/** The state before a call to the backend. A writer passes it back to prove that nothing has changed since. */
export interface GoogleCacheGeneration {
  owner: string
  incarnation?: string
  trusted: boolean
  versions: Record<string, number>
  pending?: Record<string, string[]>
  markerKey?: string
  /** The owner had no record. Without a `fingerprint` of the file it proves nothing. */
  missing?: true
  fingerprint?: string
}

export interface RunOptions<Value> {
  /** Creates a missing record. */
  create?: boolean
  /** For a comparison with the backend's list: creates a record, trusts it, and always writes. */
  bootstrap?: boolean
  expected?: GoogleCacheGeneration | null
  allowQuarantine?: boolean
  /** The result if the owner has no record. Nothing is written then. */
  withoutRecord?: (facts: RunFacts) => Value
}

export interface RunFacts extends Markers {
  owner: string
  markerKey: string
  fingerprint: string
}

export interface RunOutcome<Value> {
  result: Value
  /** Saves the record, which the work has changed in place. */
  write?: boolean
  /** Runs once the record is saved, still under the lock. */
  afterCommit?: () => Promise<unknown>
  /** `afterCommit` deletes a marker, so the markers are expected to differ afterwards. */
  removesMarker?: boolean
  /** The names of markers that a bootstrap has settled. */
  clearMarkers?: string[]
}

type Work<Value> = (
  record: GoogleOwnerRecord,
  facts: RunFacts,
) => RunOutcome<Value> | null | Promise<RunOutcome<Value> | null>

export interface GoogleCacheStateNeeds {
  statePath: string
  guard: Pick<GoogleSessionGuard, 'cacheOwner'>
}

export type GoogleCacheState = ReturnType<typeof createGoogleCacheState>

export function createGoogleCacheState({ statePath, guard }: GoogleCacheStateNeeds) {
  const markers = createRemovalMarkers(dirname(statePath))
  /** Owners for whom a marker couldn't be written: no file tells that one of their accounts may be gone. */
  const quarantined = new Set<string>()
  const inTurn = createKeyedQueue()

  const currentOwner = () => guard.cacheOwner().catch(() => '')
  const isStillOwner = async (owner: string) => owner === (await currentOwner())

  /** The work's result, or null after any failure. */
  async function run<Value>(work: Work<Value>, options: RunOptions<Value> = {}): Promise<Value | null> {
    const owner = await currentOwner()
    if (!isOwner(owner)) return null
    const giveUpAt = performance.now() + LOCK_WAIT_MS
    // Queues the runs of one process, so that they needn't poll for each other's lock.
    return inTurn(statePath, async () => {
      const release = await lockFile(statePath, giveUpAt - performance.now())
      return runLocked(owner, work, options).finally(release)
    }).catch(() => null)
  }

  async function runLocked<Value>(owner: string, work: Work<Value>, options: RunOptions<Value>) {
    const { create, bootstrap, expected, allowQuarantine, withoutRecord } = options
    if (!(await isStillOwner(owner))) return null
    if (quarantined.has(owner) && !bootstrap && !allowQuarantine) return null

    const onDisk = await markers.read(owner)
    const markersStand = async () => markerKeyOf(await markers.read(owner)) === markerKeyOf(onDisk)
    const isUndisturbed = async () => (await isStillOwner(owner)) && markersStand()
    const { owners, fingerprint } = await readStateFile(statePath)
    const stored = readOwnerRecord(owners[owner])
    const seen = markers.withJournal(onDisk, stored)
    const facts = { ...seen, owner, markerKey: markerKeyOf(seen), fingerprint }
    if (expected && !stillHolds(expected, stored, facts)) return null
    if (!stored && !create && !bootstrap)
      return withoutRecord && (await isUndisturbed()) ? withoutRecord(facts) : null

    const record = stored ?? newOwnerRecord()
    const hasRetired = foldRemovals(record, seen)
    record.trusted = Boolean(bootstrap) || (record.trusted && seen.invalid.length === 0)
    const outcome = await work(record, facts)
    if (!outcome || !(await isUndisturbed())) return null

    if (outcome.write || bootstrap || hasRetired) {
      const state = { schema: SCHEMA, owners: { ...owners, [owner]: record } }
      await writeFileAtomic(statePath, JSON.stringify(state), { mode: 0o600 })
    }
    await outcome.afterCommit?.()
    if (!bootstrap) return outcome.removesMarker || (await markersStand()) ? outcome.result : null

    // A remaining marker is settled again next time.
    for (const name of outcome.clearMarkers ?? []) await markers.removeNamed(owner, name).catch(() => {})
    quarantined.delete(owner)
    return outcome.result
  }

  return {
    run,
    removeMarker: markers.remove,

    /** Null only without an owner. */
    async snapshot(product: CachedProduct, account?: string): Promise<GoogleCacheGeneration | null> {
      const owner = await currentOwner()
      if (!isOwner(owner)) return null
      const unknown: GoogleCacheGeneration = { owner, missing: true, trusted: false, versions: byAccount() }
      const generation = await run<GoogleCacheGeneration>(
        (record, { markerKey }) => {
          const { incarnation, [product]: policy } = record
          const isNew = isAccountId(account) && policy.versions[account] === undefined
          if (isNew) policy.versions[account] = 0
          const trusted = record.trusted && !quarantined.has(owner)
          const { versions, pending } = policy
          return { write: isNew, result: { owner, incarnation, trusted, versions, pending, markerKey } }
        },
        {
          allowQuarantine: true,
          withoutRecord: ({ markerKey, fingerprint }) => ({ ...unknown, markerKey, fingerprint }),
        },
      )
      return generation ?? unknown
    },

    /** Blocks the account from now on. Returns the removal's token. */
    async createMarker(account: string, products: CachedProduct[]): Promise<string | null> {
      const owner = await currentOwner()
      if (!isOwner(owner) || !isAccountId(account)) return null
      try {
        const token = await markers.create(owner, account, products)
        if (await isStillOwner(owner)) return token
        await markers.remove(owner, token)
      } catch {
        quarantined.add(owner)
      }
      return null
    },

    /** Returns the time of the outcome. */
    async markMarker(token: string, status: RemovalOutcome): Promise<GoogleEventStamp> {
      const stamp = eventStamp()
      const owner = await currentOwner()
      // A pending marker blocks its account until the next comparison with the backend.
      if (isOwner(owner)) await markers.mark(owner, token, status, stamp).catch(() => {})
      return stamp
    },
  }
}

/** A file in another format counts as missing. */
async function readStateFile(path: string) {
  const text = await readFile(path, 'utf8').catch(() => null)
  const { schema, owners } = recordOf(jsonOf(text ?? ''))
  return {
    owners: schema === SCHEMA && isRecord(owners) ? owners : {},
    fingerprint: text === null ? 'missing' : sha256(text),
  }
}

function stillHolds(expected: GoogleCacheGeneration, record: GoogleOwnerRecord | undefined, facts: RunFacts) {
  if (expected.owner !== facts.owner || (expected.markerKey ?? facts.markerKey) !== facts.markerKey)
    return false
  if (expected.missing) return !record && expected.fingerprint === facts.fingerprint
  return record !== undefined && record.incarnation === expected.incarnation
}

/** Marks the blocked accounts in the record. Returns whether this dropped an aborted removal, which must be saved. */
function foldRemovals(record: GoogleOwnerRecord, { removals }: Markers): boolean {
  let hasRetired = false
  for (const removal of removals) {
    const { account, token } = removal
    const isAborted = removal.status === 'aborted'
    for (const product of removal.products) {
      if (!receiptSuperseded(removal, record, product)) holdAccount(record[product], account, token)
      else if (releaseAccount(record[product], account, token) && isAborted) hasRetired = true
    }
    if (isAborted && (record.intents[token] || record.resolved[token])) {
      delete record.intents[token]
      delete record.resolved[token]
      hasRetired = true
    }
  }
  return hasRetired
}
