/** What tests start most often, as programs that come up with the least work. The folder with them leads the PATH. */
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
 * A version manager's `python3` is a script that starts dozens of programs to find the real one. This asks it once.
 * @param {string} folder
 */
function linkPython(folder) {
  const asked = spawnSync('python3', ['-c', 'import sys; print(sys.executable)'], { encoding: 'utf8' })
  if (asked.status === 0) symlinkSync(asked.stdout.trim(), join(folder, 'python3'))
}

/** Debian's command for the browser is a script, too, and starts twenty programs on its way to this one. */
const BEHIND_DEBIANS_SCRIPT = '/usr/lib/chromium/chromium'
/** With less, that script has the browser use files. */
const SHARED_MEMORY_BYTES = 4 * 2 ** 30

/** @param {string} folder */
function linkBrowser(folder) {
  if (findBrowser() !== '/usr/bin/chromium' || !existsSync(BEHIND_DEBIANS_SCRIPT)) return
  const { bavail, bsize } = statfsSync('/dev/shm')
  if (bavail * bsize > SHARED_MEMORY_BYTES) symlinkSync(BEHIND_DEBIANS_SCRIPT, join(folder, 'chromium'))
}
