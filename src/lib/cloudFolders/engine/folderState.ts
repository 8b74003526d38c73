/** What this computer remembers of one folder on one cloud computer. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { CloudFolderSyncResult } from '../../../types'
import { readTextUnlessMissing } from '../../base/files/fileProbes'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { recordOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { sha256 } from '../../base/sha256'
import { type Listing, listingOf } from './listing'
import type { HashCache } from './scanLocal'

/** Names a cloud computer. */
export interface Binding {
  businessId: string
  workspaceId: string
}

/** A folder here and its twin. */
export interface FolderPair {
  /** A real path. */
  root: string
  binding: Binding
  remoteDir: string
}

export type FolderState = ReturnType<typeof stateFor>

export function stateFor(stateRoot: string, { root, binding, remoteDir }: FolderPair) {
  const { businessId, workspaceId } = binding
  const key = [root, businessId, workspaceId, remoteDir].join('|')
  const folderId = sha256(key).slice(0, 16)
  const folder = join(stateRoot, folderId)

  /** Null when there is none, or one that nobody can make sense of. One that can't be read for a moment is neither. */
  async function read(name: string) {
    const json = jsonOf(await readTextUnlessMissing(join(folder, name)))
    return isRecord(json) ? json : null
  }
  const write = (name: string, value: unknown) => writeFileAtomic(join(folder, name), JSON.stringify(value))

  return {
    folderId,
    trash: join(folder, 'trash'),

    async readStatus() {
      const record = await read('folder.json')
      return record?.last ? record : null
    },

    /** Says before the first sync whose folder that on the cloud computer will be. */
    async claim(): Promise<void> {
      if (await read('folder.json')) return
      await mkdir(folder, { recursive: true })
      await write('folder.json', { root, remoteDir, businessId, workspaceId })
    },

    /**
     * What both sides held after the last sync; null before the first. Without it a sync removes nothing and fetches
     * what was deleted, so no sync goes on while it can't be read.
     */
    async readBase(): Promise<Listing | null> {
      const json = await read('base.json').catch(error => {
        throw new Error('What the last sync left can’t be read. Nothing was changed; sync again.', {
          cause: error,
        })
      })
      return json && listingOf(json)
    },

    /** Without it every file is read again. */
    async readCache(): Promise<HashCache> {
      const cache: HashCache = { files: new Map(), records: new Map() }
      const entries = (await read('cache.json').catch(() => null)) ?? {}
      for (const path in entries) {
        const { h, s, m, version } = recordOf(entries[path])
        if (typeof version === 'string') cache.records.set(path, version)
        else if (typeof h === 'string') cache.files.set(path, { h, s: Number(s), m: Number(m) })
      }
      return cache
    },

    async save(base: Listing, cache: HashCache, result: CloudFolderSyncResult) {
      await mkdir(folder, { recursive: true })
      await write('base.json', Object.fromEntries(base))
      const records = [...cache.records].map(([path, version]) => [path, { version }])
      await write('cache.json', Object.fromEntries([...cache.files, ...records]))
      const last = { ...result, keptOnThisMac: result.keptOnThisMac?.length, skipped: result.skipped?.length }
      await write('folder.json', { root, remoteDir, businessId, workspaceId, last })
    },
  }
}
