/** Reads the bookmarks of the person's own Chrome profiles, and nothing else of them. */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { listOf, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { lineStart } from '../../base/text/plainText'
import { normalizeUrl, siteOf } from '../address'

const MAX_ITEMS = 48
const LONGEST_TITLE = 100
const ROOTS = ['bookmark_bar', 'other', 'synced']

export interface ChromePlace {
  homeDir: string
  platform: NodeJS.Platform
  env?: NodeJS.ProcessEnv
}

export interface ImportedBookmark {
  url: string
  title: string
  host: string
}

export type ChromeBookmarks =
  | { ok: true; bookmarks: ImportedBookmark[] }
  | { ok: false; bookmarks: []; reason: 'unavailable' | 'not_found' }

export async function readChromeBookmarks(place: ChromePlace): Promise<ChromeBookmarks> {
  if (!place.homeDir) return { ok: false, bookmarks: [], reason: 'unavailable' }
  const texts = await readProfiles(userDataFolder(place))
  if (texts.length === 0) return { ok: false, bookmarks: [], reason: 'not_found' }
  const roots = texts.flatMap(text => {
    const { roots } = recordOf(jsonOf(text))
    return ROOTS.map(name => recordOf(roots)[name])
  })
  const found = new Map<string, ImportedBookmark>()
  for (const { name, address } of roots.flatMap(collectBookmarkNodes)) {
    const url = /^https?:\/\//i.test(address) && normalizeUrl(address)
    if (!url || found.has(url)) continue
    const host = siteOf(url)
    found.set(url, { url, title: lineStart(name, LONGEST_TITLE) || host, host })
    if (found.size === MAX_ITEMS) break
  }
  return { ok: true, bookmarks: [...found.values()] }
}

function userDataFolder({ homeDir, platform, env }: ChromePlace): string {
  if (platform === 'darwin') return join(homeDir, 'Library/Application Support/Google/Chrome')
  if (platform !== 'win32') return join(homeDir, '.config/google-chrome')
  return join(env?.LOCALAPPDATA || join(homeDir, 'AppData/Local'), 'Google/Chrome/User Data')
}

/** An unreadable profile doesn't stop the others. */
async function readProfiles(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  const profiles = ['Default', ...names.filter(name => /^Profile \d+$/.test(name)).sort()]
  const texts = profiles.map(name => readFile(join(folder, name, 'Bookmarks'), 'utf8').catch(() => []))
  return (await Promise.all(texts)).flat()
}

function collectBookmarkNodes(node: unknown): { name: string; address: string }[] {
  const { type, url, name, children } = recordOf(node)
  if (type === 'url' && typeof url === 'string') return [{ name: textOf(name), address: url.trim() }]
  return listOf(children).flatMap(collectBookmarkNodes)
}
