/** The pages that were visited, in all windows: one appended line for each visit. */
import type { BrowserHistoryEntry } from '../../../types'
import { appendJsonLines, readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { numberOf, textOf } from '../../base/json/fields'
import { webAddressOf } from '../address'
import { MAX_TITLE_LEN, MAX_URL_LEN } from '../limits'
import type { StoreFile } from './storeFile'

const DEFAULT_LIMIT = 200

export type BrowserHistoryStore = ReturnType<typeof createBrowserHistoryStore>

export function createBrowserHistoryStore({
  filePath,
  files,
  maxEntries = 5000,
}: StoreFile & { maxEntries?: number }) {
  let loading: Promise<BrowserHistoryEntry[]> | undefined
  /** Oldest first. Callers continue in the order of their calls. */
  const loaded = () => (loading ??= read())

  async function read(): Promise<BrowserHistoryEntry[]> {
    // An unreadable history must not stop browsing.
    const rows = filePath ? await readJsonLinesFile(filePath).catch(() => []) : []
    return rows
      .filter(({ url }) => typeof url === 'string')
      .slice(-maxEntries)
      .map(({ url, title, ts }) => ({
        url: textOf(url).slice(0, MAX_URL_LEN),
        title: textOf(title).slice(0, MAX_TITLE_LEN),
        ts: numberOf(ts) ?? 0,
      }))
  }

  return {
    /** False if the address is no web address. */
    async record(address: string, title = '', ts = Date.now()): Promise<boolean> {
      const url = webAddressOf(address)
      if (!url) return false
      const entries = await loaded()
      const visit = { url, title: title.slice(0, MAX_TITLE_LEN), ts }
      const newest = entries.at(-1)
      if (newest?.url === url) {
        Object.assign(newest, { ts, title: newest.title || visit.title })
        return true
      }
      entries.push({ ...visit })
      const isFull = entries.splice(0, entries.length - maxEntries).length > 0
      if (!filePath) return true
      const whole = isFull && entries.map(entry => `${JSON.stringify(entry)}\n`).join('')
      await files.queueFileOperation(filePath, () =>
        whole ? writeFileAtomic(filePath, whole) : appendJsonLines(filePath, [visit]),
      )
      return true
    },

    async noteTitle(address: string, title: string): Promise<void> {
      const url = webAddressOf(address)
      const entry = (await loaded()).findLast(entry => entry.url === url)
      if (entry) entry.title ||= title.slice(0, MAX_TITLE_LEN)
    },

    /** Newest first. */
    async list(limit?: number): Promise<BrowserHistoryEntry[]> {
      const count = Number.isInteger(limit) ? Math.max(0, limit!) : DEFAULT_LIMIT
      return (await loaded())
        .toReversed()
        .slice(0, count)
        .map(entry => ({ ...entry }))
    },
  }
}
