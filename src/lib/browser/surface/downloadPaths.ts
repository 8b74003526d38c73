/** Where a downloaded file may go without replacing another, or one that is still on its way in any window. */
import { existsSync } from 'node:fs'
import { join, parse } from 'node:path'

const MAX_DOWNLOAD_NAME_LEN = 200
const NAME_ATTEMPTS = 100

const reserved = new Set<string>()

export function sanitizeDownloadName(suggested = ''): string {
  const name = suggested
    .replace(/[/\\]/g, '_')
    .replace(/[\x00-\x1f]/g, '')
    .trim()
  return /^\.*$/.test(name) ? 'download' : name.slice(0, MAX_DOWNLOAD_NAME_LEN)
}

/** Nobody else gets the path until it is released. Synchronous, since a download takes its path only as it begins. */
export function resolveDownloadPath(folder: string, fileName: string) {
  const { name, ext } = parse(fileName)
  for (let number = 0; number < NAME_ATTEMPTS; number++) {
    const path = join(folder, number === 0 ? fileName : `${name} (${number})${ext}`)
    // To most disks, names that differ only in case are one.
    const key = path.toLowerCase()
    if (reserved.has(key) || existsSync(path)) continue
    reserved.add(key)
    return { path, release: () => void reserved.delete(key) }
  }
}
