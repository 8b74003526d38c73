/**
 * Finds a browser profile for this copy of the application. A profile works for one copy at a time, while several
 * copies may share an app-data folder: a development build beside the person's copy, or two that were given the same
 * folder. Each takes the first free profile.
 */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { snapBehind } from './browser/findBrowser'
import { lockFile } from './fileLock'
import { isPackaged } from './isPackaged'
import { ownBrowser } from './ownBrowser'

/** The profiles in use, by app-data folder. Each stays ours until the process ends, because its lock is kept here. */
const claimed = new Map<string, { folder: string; unlock: () => void }>()

export function profileFolder(userData: string): string {
  // A development build has a profile of its own: if it starts first, it must not take the person's window storage.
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
    // If the folder allows no locks, the application must start all the same.
    return first
  }
}

/** Returns the folder that the browser can read: a browser from a snap has a folder of its own in the home folder. */
function readableFolder(userData: string): string {
  const browser = ownBrowser(userData)
  const snap = browser && snapBehind(browser)
  return snap ? join(homedir(), 'snap', snap, 'common', userData) : userData
}
