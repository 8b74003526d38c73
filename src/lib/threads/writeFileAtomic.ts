/**
 * Replaces a file so that a crash at any moment leaves the old content or the new one. What a crash leaves beside it
 * has a name of its own kind, which no reader takes for a chat and the sweep finds again.
 */
import { randomBytes } from 'node:crypto'
import { open, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

export const STALE_TEMP_MS = 10 * 60_000

export interface WriteOptions {
  encoding?: BufferEncoding
  mode?: number
}

export async function writeFileAtomic(
  filePath: string,
  data: string | Uint8Array,
  { encoding = 'utf8', mode }: WriteOptions = {},
): Promise<void> {
  const temporary = `${filePath}.${process.pid}.${randomBytes(6).toString('hex')}.tmp`
  try {
    await writeFile(temporary, data, { encoding, mode, flag: 'wx', flush: true })
    await rename(temporary, filePath)
  } catch (error) {
    await rm(temporary, { force: true }).catch(ignored)
    throw error
  }
  // The file is whole either way; this makes the rename survive a power cut where the system can do so.
  await flushFolder(dirname(filePath)).catch(ignored)
}

async function flushFolder(path: string): Promise<void> {
  const folder = await open(path)
  await folder.sync().finally(() => folder.close())
}

export const isTempChatFile = (name: string): boolean => /\.json\.\d+\.[\da-f]+\.tmp$/.test(name)

/** Removes what crashes left in a folder. A younger file may belong to a write that is under way. */
export async function sweepStaleTempFiles(
  dir: string,
  { nowMs = Date.now(), olderThanMs = STALE_TEMP_MS } = {},
): Promise<number> {
  let removed = 0
  for (const name of await readdir(dir).catch(() => [])) {
    if (!isTempChatFile(name)) continue
    try {
      const file = join(dir, name)
      if (nowMs - (await stat(file)).mtimeMs < olderThanMs) continue
      await rm(file)
      removed++
    } catch {
      // Its write has just ended, or it can't be removed; the next sweep looks again.
    }
  }
  return removed
}

const ignored = () => {}
