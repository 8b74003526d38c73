/** A path for a new download, different from every existing file and every running download of any window. */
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

/** Reserves the path until it is released. Synchronous, since a download takes its path only as it begins. */
export function resolveDownloadPath(folder: string, fileName: string) {
  const { name, ext } = parse(fileName)
  for (let number = 0; number < NAME_ATTEMPTS; number++) {
    const path = join(folder, number === 0 ? fileName : `${name} (${number})${ext}`)
    // Most disks ignore upper and lower case in names.
    const key = path.toLowerCase()
    if (reserved.has(key) || existsSync(path)) continue
    reserved.add(key)
    return { path, release: () => void reserved.delete(key) }
  }
}
