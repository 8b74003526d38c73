/**
 * The browser that draws our windows. We keep using the first one as long as it is installed: another browser can't
 * read the sign-ins that it has saved, and an older version discards what a newer one has saved.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from './browser/findBrowser'
import { getPath } from './paths'

const recordIn = (userData: string) => join(userData, 'browser.txt')

export const ownBrowser = (userData = getPath('userData')): string | undefined =>
  findBrowser({ earlier: earlierIn(userData) })

/** Remembers the browser once it has started. If an environment variable names it, it is only being tried out. */
export function keepBrowser(userData = getPath('userData')): void {
  const program = ownBrowser(userData)
  if (!program || process.env.TARQUEN_BROWSER_BIN?.trim() || program === earlierIn(userData)) return
  try {
    writeFileSync(recordIn(userData), program)
  } catch {
    // If the disk is full, the next start searches for a browser again.
  }
}

function earlierIn(userData: string): string {
  try {
    return readFileSync(recordIn(userData), 'utf8')
  } catch {
    return ''
  }
}
