import { link, rename, rm, writeFile } from 'node:fs/promises'
import { codeOf } from '../errors'
import { temporaryPathFor } from './writeFileAtomic'

/** Such as a USB stick or a network share. */
export const lacksHardLinks = (error: unknown): boolean =>
  ['ENOTSUP', 'EPERM', 'ENOSYS'].includes(codeOf(error))

/** A new file, which nobody sees half written. Fails with EEXIST instead of replacing one. */
export async function createWhole(path: string, text: string, mode?: number): Promise<void> {
  const temporary = temporaryPathFor(path)
  try {
    await writeFile(temporary, text, { mode, flag: 'wx', flush: true })
    await link(temporary, path).catch(async error => {
      if (!lacksHardLinks(error)) throw error
      // An empty file takes the name first, so that the rename replaces no other.
      await writeFile(path, '', { flag: 'wx' })
      await rename(temporary, path)
    })
  } finally {
    await rm(temporary, { force: true })
  }
}
