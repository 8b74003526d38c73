/**
 * One file for each running removal of an account. It is written without the lock, so that it blocks the account at
 * once, and even if the process dies before the backend answers.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import * as z from 'zod/mini'
import { ifMissing } from '../../../base/errors'
import { readTextOrEmpty } from '../../../base/files/fileProbes'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { jsonOf } from '../../../base/json/json'
import { isPidAlive } from '../../../base/process/processIdentity'
import {
  type CachedProduct,
  compareEvents,
  eventStamp,
  type GoogleEventStamp,
  type GoogleOwnerRecord,
  Intent,
  Stamp,
  Token,
} from './ownerRecord'

const Marker = z.extend(Intent, {
  token: Token,
  status: z.enum(['pending', 'confirmed', 'aborted']),
  /** The time at which the outcome was known. */
  stamp: z.optional(Stamp),
})

export type GooglePendingMarker = z.infer<typeof Marker>
export type RemovalOutcome = 'confirmed' | 'aborted'

export interface Removal extends GooglePendingMarker {
  name: string
  /** True while the process that removes the account waits for the backend. */
  active: boolean
  /** The marker file is gone, and only the owner's record knows the removal. */
  orphan?: true
}

export interface Markers {
  removals: Removal[]
  /** The names of marker files that can't be read. */
  invalid: string[]
}

export function createRemovalMarkers(folder: string) {
  /** Removals whose outcome this process knows, even if it couldn't save it. */
  const finished = new Set<string>()

  const prefixOf = (owner: string) => `google-cache-pending-${owner}-`
  const pathOf = (owner: string, token: string) => join(folder, `${prefixOf(owner)}${token}.json`)
  const write = (owner: string, marker: GooglePendingMarker) =>
    writeFileAtomic(pathOf(owner, marker.token), JSON.stringify(marker), { mode: 0o600 })
  const asRemoval = (name: string, marker: GooglePendingMarker): Removal => ({
    ...marker,
    name,
    active: marker.status === 'pending' && !finished.has(marker.token) && isPidAlive(marker.pid),
  })

  return {
    async read(owner: string): Promise<Markers> {
      const found: Markers = { removals: [], invalid: [] }
      for (const name of ((await readdir(folder).catch(ifMissing)) ?? []).sort()) {
        // A temporary file is a marker that is still being written.
        if (!name.startsWith(prefixOf(owner)) || name.endsWith('.tmp')) continue
        const marker = await readMarker(join(folder, name))
        if (marker) found.removals.push(asRemoval(name, marker))
        else found.invalid.push(name)
      }
      return found
    },

    withJournal({ removals, invalid }: Markers, record?: GoogleOwnerRecord): Markers {
      const orphans = Object.entries(record?.intents ?? {})
        .filter(([token]) => !removals.some(removal => removal.token === token))
        .map(
          ([token, intent]): Removal => ({
            ...asRemoval(`journal:${token}`, { ...intent, token }),
            orphan: true,
          }),
        )
      return { removals: [...removals, ...orphans].sort((a, b) => (a.name < b.name ? -1 : 1)), invalid }
    },

    async create(owner: string, account: string, products: CachedProduct[]): Promise<string> {
      const [token, started, { pid }] = [randomUUID(), eventStamp(), process]
      await mkdir(folder, { recursive: true })
      await write(owner, {
        account,
        products,
        token,
        pid,
        startedAt: started.wall,
        started,
        status: 'pending',
      })
      return token
    },

    async mark(owner: string, token: string, status: RemovalOutcome, stamp: GoogleEventStamp) {
      if (!Token.safeParse(token).success) return
      finished.add(token)
      const marker = await readMarker(pathOf(owner, token))
      if (marker) await write(owner, { ...marker, status, stamp })
    },

    async remove(owner: string, token: string): Promise<void> {
      await rm(pathOf(owner, token), { force: true })
      finished.delete(token)
    },

    async removeNamed(owner: string, name: string): Promise<void> {
      await rm(join(folder, name), { force: true })
      finished.delete(name.slice(prefixOf(owner).length, -'.json'.length))
    },
  }
}

/** Changes when a marker appears, disappears, gets its outcome or loses its process. */
export const markerKeyOf = (markers: Markers): string => JSON.stringify(markers)

/**
 * Whether a removal no longer blocks its account for this product. A pending one does until it is settled, even if its
 * process has died.
 */
export function receiptSuperseded(
  removal: Removal,
  record: GoogleOwnerRecord,
  product: CachedProduct,
): boolean {
  if (removal.status === 'aborted') return true
  if (removal.status === 'pending') return record.resolved[removal.token]?.includes(product) ?? false
  const event = record[product].events[removal.account]
  return Boolean(event && removal.stamp && compareEvents(removal.stamp, event) <= 0)
}

const readMarker = async (path: string) => Marker.safeParse(jsonOf(await readTextOrEmpty(path))).data
