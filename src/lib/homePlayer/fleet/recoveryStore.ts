/** One private file for each identity. It holds keys and tokens, and its name doesn't reveal the owner. */
import { chmod, lstat, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { ifMissing } from '../../base/errors'
import { guardedRead } from '../../base/files/guardedRead'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { sha256 } from '../../base/sha256'

const MOST_BYTES = 2 * 1024 * 1024

export type LocalFleetStore = ReturnType<typeof createLocalFleetStore>

export function createLocalFleetStore(folder: string) {
  async function preparedFile(key: string): Promise<string> {
    await mkdir(folder, { recursive: true, mode: 0o700 })
    if ((await lstat(folder)).isSymbolicLink())
      throw new Error('Fleet recovery storage must be a local directory.')
    await chmod(folder, 0o700)
    return join(folder, `${sha256(key)}.json`)
  }

  return {
    /** Null without a file. Fails for an unreadable one, so that nothing overwrites it. */
    async load(key: string): Promise<unknown> {
      const file = await preparedFile(key)
      const bytes = await guardedRead(file, MOST_BYTES, 'Fleet recovery record is invalid.').catch(ifMissing)
      if (!bytes) return null
      await chmod(file, 0o600)
      return JSON.parse(bytes.toString())
    },

    async save(key: string, record: object): Promise<void> {
      await writeFileAtomic(await preparedFile(key), JSON.stringify(record), {
        mode: 0o600,
        replaceLink: true,
      })
    },
  }
}
