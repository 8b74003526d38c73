/**
 * Every chat is one JSON file, in a folder for each project. Whoever changes a chat does it here: changes of one file
 * wait for each other, each begins with what the one before left, and each replaces the file whole.
 */
import { copyFile, readdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { Thread } from '../../types'
import { DAY_MS } from '../base/durations'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { inFileQueue } from '../base/files/fileQueue'
import { createKeptReads } from '../base/files/keptReads'
import { readText } from '../base/files/readText'
import { removeOld } from '../base/files/removeOld'
import { writeFileAtomic } from '../base/files/writeFileAtomic'
import { isRecord, jsonOf } from '../base/json/json'
import { safeIdentifier } from '../base/text/identifiers'
import { threadOf } from './threadRecord'
import { normalizeThreadForWrite } from './threadTitles'

export interface ThreadFilesNeeds {
  threadsFolder: string
  queueFileOperation: QueueFileOperation
  /** Hears of every chat that was written, before anybody else learns that it was. */
  written?: (thread: Thread, file: string) => void
  /** Deletes what else belongs to a chat. The chat goes last. */
  deleteRest?: (projectId: string, threadId: string) => Promise<unknown>
  /** Hears of every chat that was deleted, before anybody else learns that it was. */
  deleted?: (chat: Pick<Thread, 'projectId' | 'id'>, file: string) => void
  now?: () => number
}

/** Makes the next record of the stored one. Null writes nothing; what it throws refuses the change. */
export type ThreadUpdate = (stored: Thread | null) => Thread | null | Promise<Thread | null>

export type ThreadFiles = ReturnType<typeof createThreadFiles>

/** Chats that are kept in memory: a turn saves its chat several times. */
const MOST_AT_HAND = 3

const ASIDE = '.unreadable-'

/** Removes copies that nobody has mended. */
export const removeOldAsides = (dir: string): Promise<number> =>
  removeOld(dir, { olderThanMs: 90 * DAY_MS, isMeant: name => name.includes(ASIDE) })

/** There is a file, but no chat in it. */
class UnreadableThread extends Error {
  override message = 'Saved conversation is unreadable.'
}

export function createThreadFiles({
  threadsFolder,
  queueFileOperation,
  written: noteWritten = () => {},
  deleteRest,
  deleted: noteDeleted = () => {},
  now = Date.now,
}: ThreadFilesNeeds) {
  const latest = createKeptReads(readThreadFile, MOST_AT_HAND)
  /** Times by file: a window may still save a deleted chat. */
  const deletions = new Map<string, number>()

  /** Null for an id that is no safe name. */
  function projectThreadsDir(projectId: string): string | null {
    const folder = safeIdentifier(projectId)
    return folder ? join(threadsFolder, folder) : null
  }

  function fileOf(projectId: string, threadId: string): string | null {
    const folder = projectThreadsDir(projectId)
    const name = safeIdentifier(threadId)
    return folder && name ? join(folder, `${name}.json`) : null
  }

  async function updateThreadFile(
    projectId: string,
    threadId: string,
    update: ThreadUpdate,
    afterWrite?: (written: Thread) => unknown,
    /** Throws to refuse the change. */
    beforeUpdate?: (stored: Thread | null) => unknown,
  ): Promise<Thread | null> {
    const file = fileOf(projectId, threadId)
    if (!file) return null
    return inFileQueue(queueFileOperation, file, async () => {
      const found = await latest.read(file).catch(unreadable)
      const stored = found instanceof UnreadableThread ? null : found
      await beforeUpdate?.(stored)
      const next = await update(stored)
      if (!next) return null
      if (found instanceof UnreadableThread) await keepAside(file)
      const written = normalizeThreadForWrite(threadOf(next, { id: threadId, projectId }))
      await writeFileAtomic(file, textOf(written), { replaceLink: true })
      latest.noteWritten(file, written)
      noteWritten(written, file)
      await afterWrite?.(written)
      return written
    })
  }

  /** What is left of a broken chat may still be worth something to its owner, as long as they keep the chat. */
  const keepAside = (file: string) => copyFile(file, `${file}${ASIDE}${now()}`)

  async function removeAsides(file: string): Promise<void> {
    const names = await readdir(dirname(file))
    const asides = names.filter(name => name.startsWith(basename(file) + ASIDE))
    await Promise.all(asides.map(name => rm(join(dirname(file), name))))
  }

  return {
    projectThreadsDir,
    updateThreadFile,

    /** Null when there is no such chat; an unreadable one counts as none unless `strict` is set. */
    async readThreadAsync(
      projectId: string,
      threadId: string,
      { strict = false } = {},
    ): Promise<Thread | null> {
      const file = fileOf(projectId, threadId)
      if (!file) return null
      return strict ? latest.read(file) : latest.read(file).catch(() => null)
    },

    /** Whether this chat, and not a later one with its id, was deleted. A clock that was set back can't tell. */
    wasDeleted({ projectId, id, createdAt }: Pick<Thread, 'projectId' | 'id' | 'createdAt'>): boolean {
      const deletedAt = deletions.get(fileOf(projectId, id) ?? '')
      return deletedAt !== undefined && createdAt <= deletedAt && deletedAt <= now()
    },

    /** Writes the whole chat, whatever was there. Never fails: after a failed write the old chat is still there. */
    async writeThread(thread: Thread): Promise<void> {
      await updateThreadFile(thread.projectId, thread.id, () => thread).catch(() => {})
    },

    /** True when there was a file. `mayDelete` is asked when it is this deletion's turn, and throws to refuse. */
    async deleteThreadFile(projectId: string, threadId: string, mayDelete?: () => unknown): Promise<boolean> {
      const file = fileOf(projectId, threadId)
      if (!file) return false
      return inFileQueue(queueFileOperation, file, async () => {
        await mayDelete?.()
        await deleteRest?.(projectId, threadId)
        try {
          await removeAsides(file)
          await rm(file)
          deletions.set(file, now())
          noteDeleted({ projectId, id: threadId }, file)
          return true
        } catch (error) {
          if (isMissing(error)) return false
          throw error
        }
      })
    },
  }
}

const PIECE = 2 ** 18

/** The chat as its file has it, in pieces. A long one as a whole would hold up the main process. */
function* textOf({ messages, ...record }: Thread): Generator<string> {
  let piece = JSON.stringify({ ...record, messages: [] }, null, 2).slice(0, -']\n}'.length)
  for (const [index, message] of messages.entries()) {
    piece += `${index ? ',' : ''}\n    ${JSON.stringify(message, null, 2).replaceAll('\n', '\n    ')}`
    if (piece.length < PIECE) continue
    yield piece
    piece = ''
  }
  yield `${piece}${messages.length > 0 ? '\n  ' : ''}]\n}`
}

/** The chat in a file, or null without a file. */
export async function readThreadFile(file: string): Promise<Thread | null> {
  let text: string
  try {
    text = await readText(file)
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
  const thread = jsonOf(text)
  if (!isRecord(thread)) throw new UnreadableThread()
  return threadOf(thread, { id: basename(file, '.json'), projectId: basename(dirname(file)) })
}

/** Another failure, such as too many open files, says nothing about the chat: it must not be replaced then. */
function unreadable(error: unknown): UnreadableThread {
  if (error instanceof UnreadableThread) return error
  throw error
}

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT'
