import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * A build that is tried beside the installed one says so in its manifest. The system's links stay with the installed
 * one, and the preview isn't replaced by updates.
 */
export function isLocalPreview(appPath: string): boolean {
  return JSON.parse(readFileSync(join(appPath, 'package.json'), 'utf8')).nuvroLocalPreview === true
}
