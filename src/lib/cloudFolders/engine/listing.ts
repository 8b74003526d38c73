import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { recordOf } from '../../base/json/fields'
import { foldersOf } from './names'

export const MAX_FILE_BYTES = 200 * 2 ** 20

export interface Fingerprint {
  /** The SHA-256 of the file, in hex. */
  h: string
  /** The file's size. */
  s: number
}

/** A folder's files by relative path. A map, because a file may be called "constructor". */
export type Listing = Map<string, Fingerprint>

/** One of the two folders of a sync. */
export interface Side {
  files: Listing
  /** Existing files that can't be synced, such as links or huge ones. They must never look deleted. */
  leftOut: string[]
}

export async function hashFile(file: string): Promise<string> {
  const hash = createHash('sha256')
  for await (const chunk of createReadStream(file)) hash.update(chunk)
  return hash.digest('hex')
}

/** The valid entries of a listing that was saved or sent as JSON. */
export function listingOf(json: unknown): Listing {
  const listing: Listing = new Map()
  const entries = recordOf(json)
  for (const path in entries) {
    const { h, s } = recordOf(entries[path])
    if (typeof h === 'string' && typeof s === 'number') listing.set(path, { h, s })
  }
  return listing
}

/** Returns a test of whether a path is one of these, or lies below one. */
export function amongOrBelow(paths: string[]): (path: string) => boolean {
  const all = new Set(paths)
  return path => all.size > 0 && (all.has(path) || foldersOf(path).some(folder => all.has(folder)))
}

export function without(listing: Listing, isDropped: (path: string) => boolean): Listing {
  const kept: Listing = new Map()
  for (const [path, fingerprint] of listing) if (!isDropped(path)) kept.set(path, fingerprint)
  return kept
}
