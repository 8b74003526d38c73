import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** An empty folder of the running test's own, gone when the test has finished. */
export function temporaryFolder(): string {
  const folder = newFolder()
  // Work of the test may still write a last file.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

/** The caller has to remove it. */
export const newFolder = (): string => realpathSync(mkdtempSync(join(tmpdir(), 'nuvro-unit-')))
