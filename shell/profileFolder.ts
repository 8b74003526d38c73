/**
 * A browser's profile serves one copy of the application at a time, while an app-data folder may serve several: a
 * development build runs beside the person's copy, or one folder is named twice. Each takes the first free profile.
 */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { snapBehind } from './browser/findBrowser'
import { lockFile } from './fileLock'
import { isPackaged } from './isPackaged'
import { ownBrowser } from './ownBrowser'

/** By app-data folder. A profile stays ours until the process ends, for as long as its lock is kept here. */
const claimed = new Map<string, { folder: string; unlock: () => void }>()

export function profileFolder(userData: string): string {
  // A development build that happens to start first must not take the person's window storage away.
  const first = join(readableFolder(userData), isPackaged ? 'Browser' : 'Browser for development')
  try {
    for (let count = 1; !claimed.has(userData); count++) {
      const folder = count === 1 ? first : `${first} ${count}`
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      const unlock = lockFile(join(folder, 'application.lock'))
      if (unlock) claimed.set(userData, { folder, unlock })
    }
    return claimed.get(userData)!.folder
  } catch {
    // A folder that allows no locks must not keep the person out.
    return first
  }
}

/** A browser from a snap has a folder of its own in the home. */
function readableFolder(userData: string): string {
  const browser = ownBrowser(userData)
  const snap = browser && snapBehind(browser)
  return snap ? join(homedir(), 'snap', snap, 'common', userData) : userData
}
