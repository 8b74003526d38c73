/**
 * The earlier texts of one document, a file each, named `<time>-<bytes>-<uuid>`. The name says all that listing and
 * pruning need, so neither opens a file.
 */
import { randomUUID } from 'node:crypto'
import type { BigIntStats } from 'node:fs'
import { copyFile, link, mkdir, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { MarkdownVersion } from '../../../types'
import { codeOf, ifMissing } from '../../base/errors'
import { utf8Text } from '../../base/files/utf8Text'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { localDayKey } from '../../base/text/localDay'

const LAST_SAVED = 'last-saved'
const VERSION_NAME = /^\d{13}-\d{1,8}-[\da-f-]{36}(\.draft)?$/
const RECENT_VERSIONS = 20
const RECENT_BYTES = 48 * 1024 * 1024
const DAYS_KEPT = 7

/** By the file's identity and not its path, so that the history follows a rename. */
export const historyNameOf = ({ dev, ino, birthtimeNs }: BigIntStats): string =>
  `${dev}-${ino}-${birthtimeNs}`

/** Leaves out the number of the disk, which a restart of the computer can change. */
export const fileIdOf = (historyName: string): string => historyName.slice(historyName.indexOf('-') + 1)

/** A disk in a network often tells no time of birth. There, a new file can have the number of a deleted one. */
export const isUnique = (fileId = ''): boolean => /-[1-9]\d*$/.test(fileId)

/** Newest first. */
export const listVersions = async (folder: string): Promise<MarkdownVersion[]> =>
  (await namesIn(folder)).map(id => ({ id, savedAt: timeOf(id), recovered: isDraft(id) }))

export async function readVersion(folder: string, id: unknown): Promise<string> {
  if (typeof id !== 'string' || !VERSION_NAME.test(id)) throw new Error('Invalid version.')
  const bytes = await readFile(join(folder, id))
  if (bytes.length !== sizeOf(id)) throw new Error('This version is damaged.')
  const text = utf8Text(bytes)
  if (text === undefined) throw new Error('This version is not UTF-8 text, so restoring it would damage it.')
  return text
}

export async function keepVersion(
  folder: string,
  bytes: Buffer,
  suffix: '' | '.draft' = '',
  savedAt = Date.now(),
): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const older = await namesIn(folder)
  // A save that fails is tried at every pause in the typing, and would fill the history with one text.
  const isKnown = older[0] && (suffix || !isDraft(older[0])) && (await holds(folder, older[0], bytes))
  if (isKnown) return
  const time = Math.max(savedAt, older[0] ? timeOf(older[0]) + 1 : 0)
  const name = `${String(time).padStart(13, '0')}-${bytes.length}-${randomUUID()}${suffix}`
  await writeFileAtomic(join(folder, name), bytes, { mode: 0o600 })
  await Promise.all(versionsToDrop([name, ...older]).map(old => rm(join(folder, old), { force: true })))
}

/** Another program may replace this text without having seen it, also while nobody has the document open. */
export async function noteSaved(folder: string, bytes: Buffer): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await writeFileAtomic(join(folder, LAST_SAVED), bytes, { mode: 0o600 })
}

/** What was saved last becomes a version once the document holds another text. */
export async function keepLastSaved(folder: string, current?: Buffer): Promise<void> {
  const file = join(folder, LAST_SAVED)
  const bytes = await readFile(file).catch(ifMissing)
  if (!bytes || current?.equals(bytes)) return
  await keepVersion(folder, bytes, '', Math.floor((await stat(file)).mtimeMs))
  await rm(file, { force: true })
}

/** A version never changes, so both folders can have the same file. The next version that is kept drops the surplus. */
export async function takeOverVersions(from: string, to: string): Promise<void> {
  await keepLastSaved(from)
  const names = await namesIn(from)
  if (names.length > 0) await mkdir(to, { recursive: true, mode: 0o700 })
  for (const name of names) {
    const [old, own] = [join(from, name), join(to, name)]
    await link(old, own).catch(error => {
      // Not every disk has links.
      if (codeOf(error) !== 'EEXIST') return copyFile(old, own)
    })
  }
}

/**
 * `names` are newest first. The latest versions stay, and the first of each of the last days. Drafts are counted apart:
 * their words are nowhere else, and a minute of typing makes twenty versions.
 */
export function versionsToDrop(names: readonly string[]): string[] {
  const firstOfDay = new Map(names.map(name => [localDayKey(timeOf(name)), name]))
  const kept = new Set([...firstOfDay.values()].slice(0, DAYS_KEPT))
  for (const latest of [names.filter(isDraft), names.filter(name => !isDraft(name))]) {
    let total = 0
    for (const name of latest.slice(0, RECENT_VERSIONS)) {
      total += sizeOf(name)
      if (total > RECENT_BYTES) break
      kept.add(name)
    }
  }
  return names.filter(name => !kept.has(name))
}

const holds = async (folder: string, name: string, bytes: Buffer) =>
  sizeOf(name) === bytes.length && (await readFile(join(folder, name)).catch(() => undefined))?.equals(bytes)

async function namesIn(folder: string): Promise<string[]> {
  const names = (await readdir(folder).catch(ifMissing)) ?? []
  return names
    .filter(name => VERSION_NAME.test(name))
    .sort()
    .reverse()
}

const isDraft = (name: string) => name.endsWith('.draft')
const sizeOf = (name: string) => Number(name.split('-')[1])
const timeOf = (name: string) => Number(name.slice(0, 13))
