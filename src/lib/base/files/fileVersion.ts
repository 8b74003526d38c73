import { statSync } from 'node:fs'

/** Changes whenever the file is written or replaced; empty without a file. */
export function fileVersion(path: string): string {
  try {
    const { dev, ino, size, mtimeNs, ctimeNs } = statSync(path, { bigint: true })
    return `${dev}/${ino}/${size}/${mtimeNs}/${ctimeNs}`
  } catch {
    return ''
  }
}
