import { statSync } from 'node:fs'

/**
 * Changes whenever the file is written or replaced; empty without a file. The number of its disk stays out: many disks get
 * another one with each start of the computer, and the list of chats keeps this for the next start.
 */
export function fileVersion(path: string): string {
  try {
    const { ino, size, mtimeNs, ctimeNs } = statSync(path, { bigint: true })
    return `${ino}/${size}/${mtimeNs}/${ctimeNs}`
  } catch {
    return ''
  }
}
