/**
 * How a file is replaced without losing a save. An editor may still have the old file open, so the file itself, never a
 * copy, is kept in a record beside the new one; later changes to it return as a "Recovered" file. `remote/helper.py`
 * does the same on the cloud computer.
 */
import { randomUUID } from 'node:crypto'
import { link, lstat, mkdir, readdir, readFile, rename, rm, rmdir, unlink, writeFile } from 'node:fs/promises'
import { basename, dirname, join, parse } from 'node:path'
import { codeOf, ifMissing } from '../../base/errors'
import { lacksHardLinks } from '../../base/files/createWhole'
import { recordOf, textOf } from '../../base/json/fields'
import { hashFile } from './listing'
import { childPath, REMOTE } from './names'

export const HISTORY = `${REMOTE}/revisions-v1`

const NO_LINKS =
  'This disk can’t hold a Cloud Folder, as it has no hard links. Move the project to another disk, then sync again.'

/** The space of a record in addition to its file. */
const RECORD_OVERHEAD = 16 * 1024
const RECORD_ID = /^[0-9a-f-]{36}$/

/** The space that unchanged records take. `budgetBytes` is the part that counts against the history limit. */
export interface Retained {
  bytes: number
  files: number
  allocatedBytes: number
  budgetBytes: number
}

/** Each record's last state that was found unchanged, so that it isn't read again. */
export type RecordVersions = Map<string, string>

export const footprintOf = ({ size, blocks }: { size: number | bigint; blocks: number | bigint }): number =>
  Math.max(Number(size), Number(blocks) * 512) + RECORD_OVERHEAD

/** Replaces the target by the staged file, if the target is still the expected one; null expects no file. */
export async function installRevision(staged: string, target: string, expectedHash: string | null) {
  if ((await lstat(target).catch(ifMissing))?.isDirectory()) await removeEmptyTree(target)
  // Moves the file away before comparing it: a save during the comparison creates a new file, which the link below
  // can't replace.
  const aside = concurrentName(target)
  const isDisplaced = await rename(target, aside).then(() => true, ifMissing)
  try {
    if ((isDisplaced ? await hashFile(aside) : null) !== expectedHash)
      throw new Error('File changed during transfer. Sync again to keep both edits.')
    await link(staged, target)
  } catch (error) {
    if (isDisplaced) await putBack(aside, target)
    throw lacksHardLinks(error) ? new Error(NO_LINKS) : error
  }
  if (isDisplaced) await retain(aside, target, expectedHash!)
}

/** Checks the records of one folder: counts unchanged ones, and restores the others as visible files. */
export async function recover(
  dir: string,
  rel: string,
  { known, next, retained }: { known: RecordVersions; next: RecordVersions; retained: Retained },
): Promise<void> {
  const history = await historyOf(dir)
  for (const entry of history ? await readdir(history, { withFileTypes: true }) : []) {
    if (!entry.isDirectory() || !RECORD_ID.test(entry.name)) continue
    const folder = join(history!, entry.name)
    const record = await readRecord(folder)
    if (!record) continue
    const { original, kept } = record
    const key = childPath(rel, `${HISTORY}/${entry.name}`)
    const version = [kept.ino, kept.size, kept.mtimeNs, kept.ctimeNs].join('/')
    if (known.get(key) === version || (await hashFile(original)) === record.hash) {
      next.set(key, version)
      retained.files++
      retained.bytes += Number(kept.size)
      retained.allocatedBytes += Number(kept.blocks) * 512
      retained.budgetBytes += footprintOf(kept)
    } else {
      // A hard link, so that the editor's next saves also appear under the new name.
      await link(original, join(dir, recoveredName(record.name)))
      await rm(folder, { recursive: true, force: true })
    }
  }
}

async function retain(previous: string, target: string, hash: string) {
  const folder = join((await historyOf(dirname(target), { create: true }))!, randomUUID())
  await mkdir(folder, 0o700)
  const { dev, ino } = await lstat(previous, { bigint: true })
  const record = { name: basename(target), hash, dev: String(dev), ino: String(ino) }
  await writeFile(join(folder, 'record.json'), JSON.stringify(record), { flag: 'wx', mode: 0o600 })
  await rename(previous, join(folder, 'original'))
}

/** If another save has taken the name meanwhile, the moved file stays visible beside it. */
async function putBack(aside: string, target: string) {
  try {
    await link(aside, target)
    await unlink(aside)
  } catch (error) {
    if (!lacksHardLinks(error)) return ifTaken(error)
    if (!(await lstat(target).catch(ifMissing))) await rename(aside, target)
  }
}

async function historyOf(dir: string, { create = false } = {}): Promise<string | undefined> {
  for (const folder of [join(dir, REMOTE), join(dir, HISTORY)]) {
    if (create) await mkdir(folder, 0o700).catch(ifTaken)
    const found = await lstat(folder).catch(ifMissing)
    if (!found) return undefined
    if (!found.isDirectory()) throw new Error('Cloud Folder history must be a local directory.')
  }
  return join(dir, HISTORY)
}

/** Undefined if the record is incomplete or describes another file. */
async function readRecord(folder: string) {
  const original = join(folder, 'original')
  const description = join(folder, 'record.json')
  const kept = await lstat(original, { bigint: true }).catch(ifMissing)
  if (!kept?.isFile() || !(await lstat(description).catch(ifMissing))?.isFile()) return undefined
  const record = recordOf(JSON.parse(await readFile(description, 'utf8')))
  const name = textOf(record.name)
  const hash = textOf(record.hash)
  // The number of its disk may have changed with a start of the computer.
  const isSound = record.ino === String(kept.ino) && /^[^/]+$/.test(name) && /^[0-9a-f]{64}$/.test(hash)
  return isSound ? { original, kept, name, hash } : undefined
}

/** Removes folders that a sync has emptied. Any file in one keeps it. */
async function removeEmptyTree(folder: string) {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (!entry.isDirectory()) throw new Error(`A folder is in the way of a file: ${basename(folder)}`)
    await removeEmptyTree(join(folder, entry.name))
  }
  await rmdir(folder)
}

function concurrentName(target: string): string {
  const { dir, name: stem, ext } = parse(target)
  const name = `${stem} (concurrent ${randomUUID()})${ext}`
  return join(dir, Buffer.byteLength(name) > 255 ? `Concurrent save ${randomUUID()}` : name)
}

const recoveredName = (name: string) =>
  `Recovered ${randomUUID()} - ${Buffer.byteLength(name) > 180 ? 'file' : name.replace(/[\r\n]/g, '_')}`

function ifTaken(error: unknown): undefined {
  if (codeOf(error) !== 'EEXIST') throw error
}
