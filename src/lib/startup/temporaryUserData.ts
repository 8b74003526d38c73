import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A new app-data folder that goes when the process does. The browser must have ended by then, or it writes on. */
export function temporaryUserData(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tarquen-test-run-'))
  process.once('exit', () => {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
    } catch {
      // Held by another program. The system clears its temporary folder by itself.
    }
  })
  return folder
}
