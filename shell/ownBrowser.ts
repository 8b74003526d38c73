/**
 * The browser that draws our windows. The first one stays, for as long as it is installed: another one can't read the
 * sign-ins that it has kept, and an older one throws away what a newer one has stored.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from './browser/findBrowser'
import { getPath } from './paths'

const recordIn = (userData: string) => join(userData, 'browser.txt')

export const ownBrowser = (userData = getPath('userData')): string | undefined =>
  findBrowser({ earlier: earlierIn(userData) })

/** Once it has started. One that a variable names is only tried. */
export function keepBrowser(userData = getPath('userData')): void {
  const program = ownBrowser(userData)
  if (!program || process.env.TARQUEN_BROWSER_BIN?.trim() || program === earlierIn(userData)) return
  try {
    writeFileSync(recordIn(userData), program)
  } catch {
    // On a full disk the next start looks for one again.
  }
}

function earlierIn(userData: string): string {
  try {
    return readFileSync(recordIn(userData), 'utf8')
  } catch {
    return ''
  }
}
