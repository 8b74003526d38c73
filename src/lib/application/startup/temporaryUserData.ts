import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A new app-data folder that goes when the process does. The browser must have ended by then, or it writes on. */
export function temporaryUserData(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tarquen-test-run-'))
  const keeper = keeperOf(folder)
  process.once('exit', () => {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
      keeper.kill()
    } catch {
      // Another program still writes there. The keeper tries again.
    }
  })
  return folder
}

/**
 * A killed process clears nothing away, and whoever starts test copies kills many. So a shell waits until our end of
 * its input has closed, gives the browser the time to leave and removes the folder. (Not on Windows, which has none.)
 */
function keeperOf(folder: string) {
  const keeper = spawn('sh', ['-c', 'cat; sleep 2; rm -rf "$1"', 'sh', folder], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
  })
  keeper.on('error', () => {})
  keeper.unref()
  return keeper
}
