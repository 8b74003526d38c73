/**
 * Replaces a file so that a crash or a full disk at any moment leaves the old content or the new one. What a crash leaves
 * beside it has a name of its own kind, which no reader takes for the file and the sweep finds again. The folder must
 * exist, and writes of one file are not put in order here: that is the file queue's part.
 */
import { randomBytes } from 'node:crypto'
import { chmodSync, existsSync, realpathSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { chmod, open, realpath, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { MINUTE_MS } from '../durations'
import { removeOld } from './removeOld'

export const STALE_TEMP_MS = 10 * MINUTE_MS

const TEMPORARY_NAME = /\.\d+\.[\da-f]+\.tmp$/
const PERMISSIONS = 0o777

export interface WriteOptions {
  encoding?: BufferEncoding
  /** Without it, a file that is there keeps its permissions. */
  mode?: number
  /** A link at the path is replaced, not written through. For folders in which others can plant one. */
  replaceLink?: boolean
}

export interface ReplaceOptions extends WriteOptions {
  /** Awaited right before the file is replaced. False leaves it as it is. */
  lastLook?: () => Promise<boolean>
}

/** A long text comes in pieces: to make bytes of it at once would hold up the thread. */
export async function writeFileAtomic(
  filePath: string,
  data: string | Uint8Array | Iterable<string>,
  { encoding = 'utf8', mode, replaceLink, lastLook }: ReplaceOptions = {},
): Promise<void> {
  const target = replaceLink ? filePath : await realpath(filePath).catch(() => filePath)
  mode ??= (await stat(target).catch(() => undefined))?.mode
  const temporary = temporaryPathFor(target)
  try {
    await writeFile(temporary, data, { encoding, mode, flag: 'wx', flush: true })
    // Gives back what the umask took. Some volumes know no permissions.
    if (mode !== undefined) await chmod(temporary, mode & PERMISSIONS).catch(ignored)
    if (lastLook && !(await lastLook())) return await rm(temporary, { force: true })
    await rename(temporary, target)
  } catch (error) {
    await rm(temporary, { force: true }).catch(ignored)
    throw error
  }
  // The file is whole either way; this makes the rename survive a power cut where the system can do so.
  await flushFolder(dirname(target)).catch(ignored)
}

/** Blocks the thread: for a script, an exit handler, or a change in which nothing else may come between. */
export function writeFileAtomicSync(
  filePath: string,
  data: string | Uint8Array,
  { encoding = 'utf8', mode, replaceLink }: WriteOptions = {},
): void {
  const target = replaceLink || !existsSync(filePath) ? filePath : realpathSync(filePath)
  mode ??= statSync(target, { throwIfNoEntry: false })?.mode
  const temporary = temporaryPathFor(target)
  try {
    writeFileSync(temporary, data, { encoding, mode, flag: 'wx', flush: true })
    try {
      if (mode !== undefined) chmodSync(temporary, mode & PERMISSIONS)
    } catch {
      // Some volumes know no permissions.
    }
    renameSync(temporary, target)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** A name beside the file that no other writer has. */
export const temporaryPathFor = (filePath: string): string =>
  `${filePath}.${process.pid}.${randomBytes(6).toString('hex')}.tmp`

/** Removes what crashes left in a folder. A younger file may belong to a write that is under way. */
export const sweepStaleTempFiles = (
  dir: string,
  { nowMs = Date.now(), olderThanMs = STALE_TEMP_MS } = {},
): Promise<number> => removeOld(dir, { olderThanMs, nowMs, isMeant: name => TEMPORARY_NAME.test(name) })

async function flushFolder(path: string): Promise<void> {
  const folder = await open(path)
  await folder.sync().finally(() => folder.close())
}

const ignored = () => {}
