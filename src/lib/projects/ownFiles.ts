/**
 * For the application's own files in a project (`ownFolders.ts`): functions that work like those of the same name, but
 * never follow a link out of the project. To a reader it is a missing file; a writer is refused.
 */
import * as sync from 'node:fs'
import * as fs from 'node:fs/promises'
import { dirname } from 'node:path'
import { createKeyedQueue } from '../base/async/keyedQueue'
import * as change from '../base/files/changeText'
import * as probes from '../base/files/fileProbes'
import * as queue from '../base/files/fileQueue'
import * as lines from '../base/files/jsonLinesFile'
import * as lock from '../base/files/lock'
import * as prefix from '../base/files/readFilePrefix'
import * as text from '../base/files/readText'
import * as json from '../base/files/strictJson'
import * as atomic from '../base/files/writeFileAtomic'
import { isForeign, refuseOutside, refuseOutsideSync, refuseStray, refuseStraySync } from './ownFolders'

/** In bytes. Taking a longer text apart would stop the whole application for seconds. */
const LARGEST_TEXT = 32 * 2 ** 20

export const readdir = reading(fs.readdir)
export const readFile = reading(fs.readFile)
export const readFilePrefix = reading(prefix.readFilePrefix)
export const readJsonLinesFile = reading(lines.readJsonLinesFile, () => [])

export const readText = reading(async (path: string) => {
  const { size } = await fs.stat(path)
  if (size > LARGEST_TEXT) throw new Error(`${path} is too large to be read.`)
  return text.readText(path)
})
export const readTextOrEmpty = (path: string) => probes.readTextOrEmpty(path, readText)
export const readTextUnlessMissing = (path: string) => probes.readTextUnlessMissing(path, readText)
export const readJsonFileAsync = (path: string) => probes.readJsonFileAsync(path, readText)
export const readJsonFields = (path: string) => probes.readJsonFields(path, readText)
export const readJsonStrict = (path: string) => json.readJsonStrict(path, readText)

export const mkdir = writing(fs.mkdir)
export const writeFile = writing(fs.writeFile)
export const appendFile = writing(fs.appendFile)
export const writeJsonAtomic = writing(json.writeJsonAtomic)
export const appendJsonLines = writing(lines.appendJsonLines)
export const acquireLock = writing(lock.acquireLock)
export const withLock = writing(lock.withLock)

export const open: typeof fs.open = (path, flags = 'r', mode) =>
  (flags === 'r' ? reading(fs.open) : writing(fs.open))(path, flags, mode)

export const writeFileAtomic: typeof atomic.writeFileAtomic = async (path, data, options = {}) => {
  await refuseOutside(options.replaceLink ? dirname(path) : path)
  await atomic.writeFileAtomic(path, data, options)
}

/** In the order of the calls, whichever part of the application makes them. */
const inTurn = createKeyedQueue()
const changeOwnText = writing(change.changeText)
export const changeText: typeof change.changeText = (path, ...rest) =>
  inTurn(path, () => changeOwnText(path, ...rest))

export async function copyFile(from: string, to: string): Promise<void> {
  await refuseOutside(to)
  await reading(fs.copyFile)(from, to)
}

export const inFileQueue: typeof queue.inFileQueue = (queueFileOperation, file, operation) =>
  queue.inFileQueue(
    // The operation makes the folder, so that a refusal is told.
    (path, work) => queueFileOperation(path, work, async () => {}),
    file,
    async () => {
      await mkdir(dirname(file), { recursive: true })
      return operation()
    },
  )

// A link that is removed or renamed isn't followed, so only the folder that holds it counts.
export const rm = writing(fs.rm, path => refuseStray(dirname(path)))
export const unlink = writing(fs.unlink, path => refuseStray(dirname(path)))

export async function rename(from: string, to: string): Promise<void> {
  for (const path of [from, to]) await refuseOutside(dirname(path))
  await fs.rename(from, to)
}

// These block the thread, and refuse a reader too.
export const readFileSync = blocking(sync.readFileSync)
export const mkdirSync = blocking(sync.mkdirSync)
export const appendFileSync = blocking(sync.appendFileSync)
export const appendJsonLinesSync = blocking(lines.appendJsonLinesSync)
export const rmSync = blocking(sync.rmSync, path => refuseStraySync(dirname(path)))

export const writeFileAtomicSync: typeof atomic.writeFileAtomicSync = (path, data, options = {}) => {
  refuseOutsideSync(options.replaceLink ? dirname(path) : path)
  atomic.writeFileAtomicSync(path, data, options)
}

export function renameSync(from: string, to: string): void {
  for (const path of [from, to]) refuseOutsideSync(dirname(path))
  sync.renameSync(from, to)
}

type Call = (path: string, ...rest: unknown[]) => unknown

/** `missing` is what the call answers for a missing file, where it doesn't throw. */
function reading<Work>(work: Work, missing?: () => unknown): Work {
  const read: Call = async (path, ...rest) => {
    if (!(await isForeign(path))) return (work as Call)(path, ...rest)
    if (missing) return missing()
    throw Object.assign(new Error(`${path} is a link that leads out of the project.`), { code: 'ENOENT' })
  }
  return read as Work
}

function writing<Work>(work: Work, refuse = refuseOutside): Work {
  const write: Call = async (path, ...rest) => {
    await refuse(path)
    return (work as Call)(path, ...rest)
  }
  return write as Work
}

function blocking<Work>(work: Work, refuse = refuseOutsideSync): Work {
  const run: Call = (path, ...rest) => {
    refuse(path)
    return (work as Call)(path, ...rest)
  }
  return run as Work
}
