import { readFileSync } from 'node:fs'
import { codeOf } from '../../base/errors'
import type { FileQueue } from '../../base/files/fileQueue'

export interface StoreFile {
  /** Without it the store lives in memory only. */
  filePath?: string
  files: FileQueue
}

/**
 * For the few kilobytes that a window's browser needs in the moment it is made. Empty when there is no such file, and
 * undefined while it can't be read.
 */
export function readAtOnce(filePath: string | undefined): string | undefined {
  try {
    return filePath ? readFileSync(filePath, 'utf8') : ''
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? '' : undefined
  }
}
