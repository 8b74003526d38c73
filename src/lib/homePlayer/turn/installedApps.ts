import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { MINUTE_MS } from '../../base/durations'

const APP_DIRS = ['/Applications', '/System/Applications', '/System/Applications/Utilities']
const APP_CACHE_MS = 3 * MINUTE_MS

export interface InstalledApp {
  name: string
  path: string
}

export function createInstalledApps(home: string, now = Date.now): () => Promise<InstalledApp[]> {
  let cache: { at: number; apps: Promise<InstalledApp[]> } | undefined
  return function installedApps() {
    if (!cache || now() - cache.at > APP_CACHE_MS)
      cache = { at: now(), apps: scanApps([...APP_DIRS, join(home, 'Applications')]) }
    return cache.apps
  }
}

/** Of two apps with the same name, the one in the earlier folder counts. An unreadable folder is empty. */
export async function scanApps(folders: string[]): Promise<InstalledApp[]> {
  const apps = new Map<string, InstalledApp>()
  for (const path of (await Promise.all(folders.map(folder => bundlesIn(folder, 1)))).flat()) {
    const name = basename(path, '.app')
    if (!apps.has(name.toLowerCase())) apps.set(name.toLowerCase(), { name, path })
  }
  return [...apps.values()]
}

/** Also looks into subfolders, where suites keep their apps. */
async function bundlesIn(folder: string, depth: number): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const found = entries.map(async entry => {
    const path = join(folder, entry.name)
    if (entry.name.endsWith('.app')) return [path]
    return depth > 0 && entry.isDirectory() && !entry.name.startsWith('.') ? bundlesIn(path, depth - 1) : []
  })
  return (await Promise.all(found)).flat()
}
