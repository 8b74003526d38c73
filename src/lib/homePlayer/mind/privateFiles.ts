/** Files that only their owner can read, without a second hard link through which others could. */
import { constants } from 'node:fs'
import { chmod, type FileHandle, lstat, mkdir, open } from 'node:fs/promises'
import { codeOf } from '../../base/errors'
import { appendToOpenFile, parseInSlices } from '../../base/files/jsonLinesFile'
import type { Fields } from '../../base/json/fields'

const { O_APPEND, O_CREAT, O_NOFOLLOW, O_NONBLOCK, O_RDWR } = constants
const NO_PRIVATE_FILE = 'Mind needs a private regular file.'

export async function preparePrivateFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 }).catch(error => {
    // If the path isn't a folder, the next line says so.
    if (codeOf(error) !== 'EEXIST') throw error
  })
  if (!(await lstat(folder)).isDirectory()) throw new Error('Mind needs a private directory.')
  await chmod(folder, 0o700)
}

export const checkPrivateFile = (file: string): Promise<void> => withPrivateFile(file, async () => {})

export const readRows = (file: string): Promise<Fields[]> =>
  withPrivateFile(file, async handle => parseInSlices(await handle.readFile()))

export const appendRows = (file: string, rows: object[]): Promise<void> =>
  withPrivateFile(file, handle => appendToOpenFile(handle, rows))

async function withPrivateFile<Value>(file: string, work: (handle: FileHandle) => Promise<Value>) {
  const handle = await open(file, O_RDWR | O_APPEND | O_CREAT | O_NOFOLLOW | O_NONBLOCK, 0o600).catch(
    cause => {
      throw ['ELOOP', 'EISDIR'].includes(codeOf(cause)) ? new Error(NO_PRIVATE_FILE, { cause }) : cause
    },
  )
  try {
    const stats = await handle.stat()
    if (!stats.isFile() || stats.nlink !== 1) throw new Error(NO_PRIVATE_FILE)
    await handle.chmod(0o600)
    return await work(handle)
  } finally {
    await handle.close()
  }
}
