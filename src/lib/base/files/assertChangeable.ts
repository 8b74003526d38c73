import { access, constants, stat } from 'node:fs/promises'
import { ifMissing } from '../errors'

/** A file is replaced by a rename, which would also replace a pipe, or a file that is locked against writing. */
export async function assertChangeable(file: string, whenNoFile: string): Promise<void> {
  const entry = await stat(file).catch(ifMissing)
  if (!entry) return
  if (!entry.isFile()) throw new Error(whenNoFile)
  await access(file, constants.W_OK)
}
