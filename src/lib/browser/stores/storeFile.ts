import { readFileSync } from 'node:fs'
import { codeOf } from '../../base/errors'
import type { FileQueue } from '../../base/files/fileQueue'

export interface StoreFile {
  /** Without a path, the store lives in memory only. */
  filePath?: string
  files: FileQueue
}

/**
 * Synchronous, for the few kilobytes that a new browser needs at once. Empty if the file doesn't exist, undefined while
 * it can't be read.
 */
export function readAtOnce(filePath: string | undefined): string | undefined {
  try {
    return filePath ? readFileSync(filePath, 'utf8') : ''
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? '' : undefined
  }
}
