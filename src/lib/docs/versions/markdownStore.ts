/**
 * Saves documents, and keeps the text that each save replaces. A document is rewritten in place, so that it stays the
 * same file for its history, its other names and whoever watches it; it is touched only once its old text is safe.
 */
import type { BigIntStats } from 'node:fs'
import { type FileHandle, mkdir, open, rm, stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { codeOf } from '../../base/errors'
import { MARKDOWN_MAX_BYTES } from '../markdownPath'
import { keepVersion, listVersions, readVersion, versionFolderOf } from './versionFolder'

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

export function createMarkdownStore({ storeRoot, isWritable }: MarkdownStoreNeeds) {
  const inPathQueue = createKeyedQueue()
  /** Several paths can lead to one file. Entered after the path's queue, never before it. */
  const inIdentityQueue = createKeyedQueue()

  let everythingAsked: Promise<unknown> = Promise.resolve()

  function withMarkdownFileOperation<Result>(file: string, operation: (path: string) => Promise<Result>) {
    const outcome = inPathQueue(resolve(file), () => operation(resolve(file)))
    everythingAsked = Promise.allSettled([everythingAsked, outcome]).then(() => {})
    return outcome
  }

  async function folderOf(file: string): Promise<string> {
    const found = await stat(file, { bigint: true })
    if (!found.isFile()) throw new Error('Not a document.')
    return versionFolderOf(storeRoot, found)
  }

  return {
    withMarkdownFileOperation,

    runningSavesEnded: () => everythingAsked,

    /** With `expected`, a file that holds another text is a conflict, and a missing one a failure. */
    saveMarkdown: (file: string, text: string, expected?: string): Promise<Conflict | undefined> =>
      withMarkdownFileOperation(file, async path => {
        if (!(await isWritable(path))) throw new Error('path not allowed')
        const { handle, isNew } = await openForSaving(path, { mayCreate: expected === undefined })
        try {
          const found = await handle.stat({ bigint: true })
          if (!found.isFile() || found.size > MARKDOWN_MAX_BYTES)
            throw new Error('Cannot save this Markdown file.')
          const folder = versionFolderOf(storeRoot, found)
          const bytes = Buffer.from(text)
          return await inIdentityQueue(folder, () => save({ path, handle, isNew, folder }, bytes, expected))
        } catch (error) {
          // On a full disk an empty document would stay behind. One that somebody else has filled meanwhile is theirs.
          if (isNew && (await handle.stat()).size === 0) await rm(path, { force: true })
          throw error
        } finally {
          await handle.close()
        }
      }),

    async keepDraft(file: string, text: string): Promise<void> {
      const folder = await folderOf(file)
      await inIdentityQueue(folder, () => keepVersion(folder, Buffer.from(text), '.draft'))
    },

    async readVersions(file: string, id?: unknown) {
      const folder = await folderOf(file)
      return id === undefined
        ? { versions: await listVersions(folder) }
        : { content: await readVersion(folder, id) }
    },
  }
}

export const fitsDocument = (text: unknown): boolean =>
  typeof text === 'string' && Buffer.byteLength(text) <= MARKDOWN_MAX_BYTES

interface OpenFile {
  path: string
  handle: FileHandle
  isNew: boolean
  folder: string
}

async function openForSaving(path: string, { mayCreate }: { mayCreate: boolean }) {
  try {
    return { handle: await open(path, 'r+'), isNew: false }
  } catch (error) {
    if (codeOf(error) !== 'ENOENT' || !mayCreate) throw error
    await mkdir(dirname(path), { recursive: true })
    return { handle: await open(path, 'wx+'), isNew: true }
  }
}

async function save(file: OpenFile, bytes: Buffer, expected?: string): Promise<Conflict | undefined> {
  const { handle, isNew, folder } = file
  const start = await handle.stat({ bigint: true })
  const current = await readWhole(handle, start)
  const isChanged = !current.equals(bytes)
  if (isChanged && expected !== undefined && current.toString() !== expected) return conflict(current)
  if (isChanged && (!isNew || current.length > 0)) await keepVersion(folder, current)

  // Keeping a large text takes long enough for another program to come between.
  const latest = expected === undefined ? undefined : await readIfTouched(file, start)
  if (latest && !latest.equals(current)) return conflict(latest)
  if (!isChanged) return
  await rewrite(handle, bytes).catch(async error => {
    // A full disk stops the write halfway, and still has the room that the old text took.
    await rewrite(handle, current).catch(() => {})
    throw error
  })
}

async function readIfTouched({ path, handle }: OpenFile, start: BigIntStats): Promise<Buffer | undefined> {
  const now = await stat(path, { bigint: true })
  if (now.dev !== start.dev || now.ino !== start.ino)
    throw new Error('The file was replaced. Reopen it before saving.')
  if (now.ctimeNs !== start.ctimeNs || now.size !== start.size) return readWhole(handle, now)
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

async function rewrite(handle: FileHandle, bytes: Buffer): Promise<void> {
  for (let at = 0; at < bytes.length; ) {
    const { bytesWritten } = await handle.write(bytes, at, bytes.length - at, at)
    if (bytesWritten === 0) throw new Error('Could not finish saving this Markdown file.')
    at += bytesWritten
  }
  await handle.truncate(bytes.length)
  await handle.sync()
}

const conflict = (onDisk: Buffer): Conflict => ({ ok: false, diskContent: onDisk.toString() })
