/** The person's bookmarks, oldest first. A change counts once it is saved. */
import { readFile, rename } from 'node:fs/promises'
import type { BrowserBookmark } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { ifMissing } from '../../base/errors'
import { inFileQueue } from '../../base/files/fileQueue'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { numberOf, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { webAddressOf } from '../address'
import { MAX_TITLE_LEN } from '../limits'
import type { StoreFile } from './storeFile'

const SEED_SIZE = 24

export interface BookmarksNeeds extends StoreFile {
  maxItems?: number
  /** The bookmarks for an empty store. */
  readSeeds(): Promise<{ url: string; title: string }[]>
}

export type BrowserBookmarksStore = ReturnType<typeof createBrowserBookmarksStore>

export function createBrowserBookmarksStore({ filePath, files, maxItems = 500, readSeeds }: BookmarksNeeds) {
  const queue = createKeyedQueue()
  let kept: BrowserBookmark[] | undefined
  let maySeed = true

  const inTurn = <Answer>(work: (bookmarks: BrowserBookmark[]) => Answer | Promise<Answer>) =>
    queue('bookmarks', async () => {
      kept ??= await read()
      return work(kept)
    })

  async function read(): Promise<BrowserBookmark[]> {
    if (!filePath) return []
    const stored = jsonOf((await readFile(filePath, 'utf8').catch(ifMissing)) ?? '[]')
    if (Array.isArray(stored)) return stored.flatMap(item => bookmarkOf(item) ?? []).slice(0, maxItems)
    // The person may still repair the file, and seeding a new list would hide the loss.
    await rename(filePath, `${filePath}.unreadable-${Date.now()}`)
    maySeed = false
    return []
  }

  async function save(bookmarks: BrowserBookmark[]): Promise<void> {
    if (filePath)
      await inFileQueue(files.queueFileOperation, filePath, () =>
        writeFileAtomic(filePath, JSON.stringify(bookmarks)),
      )
    kept = bookmarks
  }

  return {
    list: () => inTurn(bookmarks => bookmarks.map(bookmark => ({ ...bookmark }))),

    add: (wanted: { url: string; title?: string }) =>
      inTurn(async (bookmarks): Promise<{ ok: true } | { ok: false; reason: 'bad_url' | 'bookmark_cap' }> => {
        const added = bookmarkOf({ ...wanted, ts: Date.now() })
        if (!added) return { ok: false, reason: 'bad_url' }
        const at = bookmarks.findIndex(({ url }) => url === added.url)
        const known = bookmarks[at]
        if (!known && bookmarks.length >= maxItems) return { ok: false, reason: 'bookmark_cap' }
        await save(
          known ? bookmarks.with(at, { ...known, title: added.title || known.title }) : [...bookmarks, added],
        )
        return { ok: true }
      }),

    remove: (address: string) =>
      inTurn(async bookmarks => {
        const others = bookmarks.filter(({ url }) => url !== webAddressOf(address))
        if (others.length === bookmarks.length) return false
        await save(others)
        return true
      }),

    /** Only once per run, and only for an empty store with a file. */
    seedBrowserBookmarks: () =>
      inTurn(async bookmarks => {
        const isDue = maySeed && filePath && bookmarks.length === 0
        maySeed = false
        const seeds = isDue ? (await readSeeds()).slice(0, SEED_SIZE) : []
        if (seeds.length > 0) await save(seeds.flatMap(seed => bookmarkOf({ ...seed, ts: Date.now() }) ?? []))
        // A failure is ignored, as nobody asked for these bookmarks.
      }).catch(() => {}),
  }
}

function bookmarkOf(item: unknown): BrowserBookmark | undefined {
  const { url: address, title, ts } = recordOf(item)
  const url = webAddressOf(address)
  return url ? { url, title: textOf(title).slice(0, MAX_TITLE_LEN), ts: numberOf(ts) ?? 0 } : undefined
}
