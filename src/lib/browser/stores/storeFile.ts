import { readFileSync } from 'node:fs'
import type { FileQueue } from '../../base/files/fileQueue'
import { jsonOf } from '../../base/json/json'

export interface StoreFile {
  /** Without it the store lives in memory only. */
  filePath?: string
  files: FileQueue
}

/** For the few kilobytes that a window's browser needs in the moment it is made. Nothing when they can't be had. */
export function readSmallJson(filePath: string | undefined): unknown {
  try {
    return filePath && jsonOf(readFileSync(filePath, 'utf8'))
  } catch {
    return undefined
  }
}
