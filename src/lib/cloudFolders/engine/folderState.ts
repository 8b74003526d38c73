/** What this computer has saved about one folder on one cloud computer. */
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

/** Identifies a cloud computer. */
export interface Binding {
  businessId: string
  workspaceId: string
}

/** A local folder and its copy in the cloud. */
export interface FolderPair {
  /** A path without links. */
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

  /** Null for a missing or invalid file. Rejects if an existing one can't be read. */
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

    /** Reserves the folder on the cloud computer before the first sync. */
    async claim(): Promise<void> {
      if (await read('folder.json')) return
      await mkdir(folder, { recursive: true })
      await write('folder.json', { root, remoteDir, businessId, workspaceId })
    },

    /**
     * The files that both sides had after the last sync; null before the first. Without it a sync would remove nothing
     * and restore deleted files, so a failure to read it stops the sync.
     */
    async readBase(): Promise<Listing | null> {
      const json = await read('base.json').catch(error => {
        throw new Error('What the last sync left can’t be read. Nothing was changed; sync again.', {
          cause: error,
        })
      })
      return json && listingOf(json)
    },

    /** If it is missing, every file is read again. */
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
