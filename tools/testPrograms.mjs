/**
 * Replaces the programs that tests start most often with ones that start faster. Their folder comes first in the PATH.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, statfsSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { findBrowser } from '../shell/browser/findBrowser.js'

export function setup() {
  const folder = mkdtempSync(join(tmpdir(), 'nuvro-programs-'))
  linkPython(folder)
  if (process.platform === 'linux') linkBrowser(folder)
  process.env.PATH = folder + delimiter + process.env.PATH
  return () => rmSync(folder, { recursive: true, force: true })
}

/**
 * Links `python3` to the real program. A version manager's `python3` is a script that starts dozens of programs to find
 * it.
 * @param {string} folder
 */
function linkPython(folder) {
  const asked = spawnSync('python3', ['-c', 'import sys; print(sys.executable)'], { encoding: 'utf8' })
  if (asked.status === 0) symlinkSync(asked.stdout.trim(), join(folder, 'python3'))
}

/** The browser itself. Debian's command for it is a script that starts twenty programs first. */
const BEHIND_DEBIANS_SCRIPT = '/usr/lib/chromium/chromium'
/** With less shared memory, that script makes the browser use files instead. */
const SHARED_MEMORY_BYTES = 4 * 2 ** 30

/** @param {string} folder */
function linkBrowser(folder) {
  if (findBrowser() !== '/usr/bin/chromium' || !existsSync(BEHIND_DEBIANS_SCRIPT)) return
  const { bavail, bsize } = statfsSync('/dev/shm')
  if (bavail * bsize > SHARED_MEMORY_BYTES) symlinkSync(BEHIND_DEBIANS_SCRIPT, join(folder, 'chromium'))
}
