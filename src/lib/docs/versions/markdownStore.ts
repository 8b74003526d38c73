/**
 * Saves documents, and keeps the text that each save replaces. A document is rewritten in place, so that it stays the
 * same file for its history, its other names and whoever watches it; it is touched only once its old text is safe.
 */
import type { BigIntStats } from 'node:fs'
import { type FileHandle, mkdir, open, readFile, rm, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { codeOf, ifMissing } from '../../base/errors'
import { refuseStray } from '../../projects/ownFolders'
import { editableText } from '../documentText'
import { MARKDOWN_MAX_BYTES } from '../markdownPath'
import { createDocumentPaths } from './documentPaths'
import {
  fileIdOf,
  historyNameOf,
  keepLastSaved,
  keepVersion,
  listVersions,
  noteSaved,
  readVersion,
} from './versionFolder'

/** Or a program that keeps changing the document would hold us up for ever. */
const MOST_TRIES = 50

export interface MarkdownStoreNeeds {
  storeRoot: string
  isWritable: (path: string) => Promise<boolean>
}

/** Somebody else has changed the file, and it was left alone. */
export interface Conflict {
  ok: false
  diskContent: string
}

export type MarkdownStore = ReturnType<typeof createMarkdownStore>

/** `text` is undefined when there is no document yet. Answers the new text, or undefined to change nothing. */
export type DocumentChange = (text: string | undefined) => string | undefined | Promise<string | undefined>

export function createMarkdownStore({ storeRoot, isWritable }: MarkdownStoreNeeds) {
  const paths = createDocumentPaths(join(storeRoot, 'markdown-versions'))
  const inPathQueue = createKeyedQueue()
  /** Several paths can lead to one file. Entered after the path's queue, never before it. */
  const inIdentityQueue = createKeyedQueue()

  let everythingAsked: Promise<unknown> = Promise.resolve()

  function withMarkdownFileOperation<Result>(file: string, operation: (path: string) => Promise<Result>) {
    const outcome = inPathQueue(resolve(file), () => operation(resolve(file)))
    everythingAsked = Promise.allSettled([everythingAsked, outcome]).then(() => {})
    return outcome
  }

  /** First keeps the last saved text, if another program has replaced it. */
  async function inHistory<Result>(file: string, work: (folder: string) => Promise<Result>): Promise<Result> {
    const found = await stat(file, { bigint: true })
    if (!found.isFile()) throw new Error('Not a document.')
    const folder = await paths.folderOf(resolve(file), found)
    return inIdentityQueue(folder, async () => {
      // On a full disk its note stays for later.
      await keepLastSaved(folder, await readFile(file)).catch(() => {})
      return work(folder)
    })
  }

  async function save(path: string, text: string, { expected, mayCreate }: SaveOptions) {
    const { handle, isNew } = await openForSaving(path, mayCreate)
    try {
      const found = await handle.stat({ bigint: true })
      if (!found.isFile() || found.size > MARKDOWN_MAX_BYTES)
        throw new Error('Cannot save this Markdown file.')
      // A new empty document doesn't take over the history of what the path held before.
      if (isNew && !text) await paths.moved(path)
      const folder = await paths.folderOf(path, found)
      const bytes = Buffer.from(text)
      return await inIdentityQueue(folder, () =>
        replaceText({ path, handle, isNew, folder }, bytes, expected),
      )
    } catch (error) {
      // A full disk would leave an empty document. If there is text at the path, another program has written it.
      const isEmpty = isNew && (await stat(path).catch(() => undefined))?.size === 0
      if (isEmpty) await rm(path, { force: true })
      throw error
    } finally {
      await handle.close()
    }
  }

  return {
    withMarkdownFileOperation,

    runningSavesEnded: () => everythingAsked,

    /** For a page. With `expected`, a file that holds another text is a conflict, and a missing one a failure. */
    saveMarkdown: (file: string, text: string, expected?: string): Promise<Conflict | undefined> =>
      withMarkdownFileOperation(file, async path => {
        if (!(await isWritable(path))) throw new Error('path not allowed')
        return save(path, text, { expected, mayCreate: expected === undefined })
      }),

    /**
     * For the application's own work on a document, which the person may be writing at the same time: the change is made
     * again on what somebody else has just saved. Whether it may write there is up to the caller.
     */
    changeMarkdown: (file: string, change: DocumentChange): Promise<void> =>
      withMarkdownFileOperation(file, async path => {
        await refuseStray(path)
        for (let tries = 0; tries < MOST_TRIES; tries++) {
          const bytes = await readFile(path).catch(ifMissing)
          const text = bytes && editableText(bytes)
          const changed = await change(text)
          if (changed === undefined || changed === text) return
          try {
            if (!(await save(path, changed, { expected: text ?? '', mayCreate: !bytes }))) return
          } catch (error) {
            if (!HAS_MOVED.has(codeOf(error))) throw error
          }
        }
        throw new Error(`${path} is being changed all the time.`)
      }),

    keepDraft: (file: string, text: string): Promise<void> =>
      inHistory(file, folder => keepVersion(folder, Buffer.from(text), '.draft')),

    readVersions: (file: string, id?: unknown) =>
      inHistory(file, async folder =>
        id === undefined
          ? { versions: await listVersions(folder) }
          : { content: await readVersion(folder, id) },
      ),

    /** Names the file at a path. It keeps its name when it is moved, and when it is saved here. */
    async fileAt(path: string): Promise<string | undefined> {
      const found = await stat(path, { bigint: true }).catch(() => undefined)
      return found && fileIdOf(historyNameOf(found))
    },

    placeOf: paths.placeOf,

    /** The person has renamed a document here, or deleted it. */
    followMove: (from: string, to?: string): Promise<void> => paths.moved(resolve(from), to && resolve(to)),
  }
}

export const fitsDocument = (text: unknown): boolean =>
  typeof text === 'string' && Buffer.byteLength(text) <= MARKDOWN_MAX_BYTES

interface SaveOptions {
  expected?: string
  mayCreate: boolean
}

interface OpenFile {
  path: string
  handle: FileHandle
  isNew: boolean
  folder: string
}

const REPLACED = 'ESTALE'
/** Between reading a document and saving it, another one has come to its path, or it has gone. */
const HAS_MOVED = new Set([REPLACED, 'ENOENT', 'EEXIST'])

async function openForSaving(path: string, mayCreate: boolean) {
  try {
    return { handle: await open(path, 'r+'), isNew: false }
  } catch (error) {
    if (codeOf(error) !== 'ENOENT' || !mayCreate) throw error
    await mkdir(dirname(path), { recursive: true })
    return { handle: await open(path, 'wx+'), isNew: true }
  }
}

async function replaceText(file: OpenFile, bytes: Buffer, expected?: string): Promise<Conflict | undefined> {
  const { handle, isNew, folder } = file
  const start = await handle.stat({ bigint: true })
  const current = await readWhole(handle, start)
  const isChanged = !current.equals(bytes)
  if (isChanged) {
    const text = editableText(current)
    if (expected !== undefined && text !== expected) return conflict(current)
    await keepLastSaved(folder, current)
    if (!isNew || current.length > 0) await keepVersion(folder, current)
  }

  // While a large text is kept, another program may change the file.
  const latest = expected === undefined ? undefined : await readIfTouched(file, start)
  if (latest && !latest.equals(current)) return conflict(latest)
  if (!isChanged) return
  await rewrite(handle, bytes, current.length).catch(async error => {
    // A full disk stops the write halfway, and still has the room that the old text took.
    await rewrite(handle, current).catch(() => {})
    throw error
  })
  // If another program has put its own file there, the new text went into one that nobody finds.
  await assertInPlace(file, start)
  // The text is in the file; the disk may be full by now.
  await noteSaved(folder, bytes).catch(() => {})
}

async function readIfTouched(file: OpenFile, start: BigIntStats): Promise<Buffer | undefined> {
  const now = await assertInPlace(file, start)
  if (now.ctimeNs !== start.ctimeNs || now.size !== start.size) return readWhole(file.handle, now)
}

async function assertInPlace({ path }: OpenFile, { dev, ino }: BigIntStats): Promise<BigIntStats> {
  const now = await stat(path, { bigint: true })
  if (now.dev === dev && now.ino === ino) return now
  throw Object.assign(new Error('The file was replaced. Reopen it before saving.'), { code: REPLACED })
}

async function readWhole(handle: FileHandle, { size }: BigIntStats): Promise<Buffer> {
  if (size > MARKDOWN_MAX_BYTES) throw new Error('The file on disk is too large to edit.')
  const bytes = Buffer.alloc(Number(size))
  for (let at = 0; at < bytes.length; ) {
    const { bytesRead } = await handle.read(bytes, at, bytes.length - at, at)
    if (bytesRead === 0) throw new Error('The file is changing. Try again.')
    at += bytesRead
  }
  return bytes
}

/** Line breaks cover what a longer text leaves behind: until the file is cut, others may read it, or a kill may leave it. */
async function rewrite(handle: FileHandle, text: Buffer, lengthBefore = 0): Promise<void> {
  const bytes = Buffer.concat([text, Buffer.alloc(Math.max(0, lengthBefore - text.length), '\n')])
  for (let at = 0; at < bytes.length; ) {
    const { bytesWritten } = await handle.write(bytes, at, bytes.length - at, at)
    if (bytesWritten === 0) throw new Error('Could not finish saving this Markdown file.')
    at += bytesWritten
  }
  await handle.truncate(text.length)
  await handle.sync()
}

const conflict = (onDisk: Buffer): Conflict => ({ ok: false, diskContent: editableText(onDisk) })
