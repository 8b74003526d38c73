import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { FolderAccessFullDiskStatus } from '../../types'

/**
 * Whether macOS lets the application read everything. It asks for a folder that is closed without Full Disk Access and
 * that, unlike the person's own folders, raises no question.
 */
export async function probeFullDiskAccess(home: string): Promise<FolderAccessFullDiskStatus> {
  try {
    await readdir(join(home, 'Library/Application Support/com.apple.TCC'))
    return 'granted'
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    return ['EACCES', 'EPERM', 'ENOENT'].includes(code) ? 'not_granted' : 'unknown'
  }
}
