/**
 * Reads what others have appended to a member's chat inbox since the last time. The cursor counts bytes of one
 * particular file, and lies in the project so that it outlives the application.
 */
import type { BigIntStats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { ifMissing } from '../../../base/errors'
import { numberOf, textOf } from '../../../base/json/fields'
import { sha256 } from '../../../base/sha256'
import { open, readJsonFields } from '../../../projects/ownFiles'
import { CHAT_INBOX_FILENAME, deskFilePath, writeDeskFile } from '../deskFiles'
import { type InboxRecord, isBrokenJson, parseInboxLine } from './inboxLine'

const CHAT_INBOX_STATE_DIR = 'member-chat-inbox'
const POLL_BATCH_LIMIT = 20
const INBOX_READ_WINDOW_BYTES = 4 * 1024 * 1024
const BEGINNING_BYTES = 4096
const NEWLINE = 0x0a

export interface InboxMessage extends InboxRecord {
  startOffset: number
  endOffset: number
  fileIdentity: string
}

interface Cursor {
  /** Of the first byte that isn't consumed. */
  offset: number
  fileIdentity: string
  /** The digest of the first bytes that were consumed. Older cursors have none. */
  beginning?: string
  /** In the middle of a line that is longer than a read. */
  isSkipping: boolean
}

export interface InboxBatch {
  messages: InboxMessage[]
  /** Moves the cursor behind these. Until then every read gives them again. */
  consume(): Promise<void>
}

export function memberChatInboxPaths(root: string, slug: string) {
  const inboxPath = deskFilePath(root, slug, CHAT_INBOX_FILENAME)
  if (!inboxPath) return null
  return { inboxPath, statePath: resolve(root, '.nuvro/state', CHAT_INBOX_STATE_DIR, `${slug.trim()}.json`) }
}

/** Null when there is no inbox, or nothing has happened to it. */
export async function readMemberChatInbox(root: string, slug: string): Promise<InboxBatch | null> {
  const paths = memberChatInboxPaths(root, slug)
  if (!paths) throw new Error('valid projectRoot and slug are required')
  const status = await stat(paths.inboxPath, { bigint: true }).catch(ifMissing)
  if (!status?.isFile()) return null

  const size = Number(status.size)
  const fileIdentity = status.ino ? `${status.dev}:${status.ino}` : ''
  const saved = await readCursor(paths.statePath)
  const isReset = size < saved.offset || (await isOtherText(paths.inboxPath, status, saved))
  if (!isReset && size === saved.offset) return null

  const from = { ...(isReset ? { offset: 0, isSkipping: false } : saved), fileIdentity }
  const bytes = await readBytes(
    paths.inboxPath,
    from.offset,
    Math.min(size - from.offset, INBOX_READ_WINDOW_BYTES),
  )
  const { messages, cursor } = scan(bytes, from, size)
  if (!isReset && cursor.offset === saved.offset) return null
  const beginning = await beginningOf(paths.inboxPath, cursor.offset)
  return { messages, consume: () => writeCursor(paths.statePath, slug, { ...cursor, beginning }) }
}

/**
 * Whether the inbox was written anew. The file's identity doesn't tell: the same lines get another one when their project
 * moves to another disk, and on many disks after each start of the computer, and new lines may be written over the old.
 */
async function isOtherText(path: string, { ino }: BigIntStats, saved: Cursor): Promise<boolean> {
  const { fileIdentity, beginning, offset } = saved
  if (beginning) return beginning !== (await beginningOf(path, offset))
  return Boolean(fileIdentity && ino) && !fileIdentity.endsWith(`:${ino}`)
}

const beginningOf = async (path: string, offset: number): Promise<string> =>
  sha256(await readBytes(path, 0, Math.min(offset, BEGINNING_BYTES)))

function scan(bytes: Buffer, from: Cursor, fileSize: number): { messages: InboxMessage[]; cursor: Cursor } {
  const { offset, fileIdentity } = from
  const messages: InboxMessage[] = []
  let { isSkipping } = from
  let start = 0
  while (start < bytes.length && messages.length < POLL_BATCH_LIMIT) {
    const newline = bytes.indexOf(NEWLINE, start)
    const end = newline < 0 ? bytes.length : newline + 1
    const goesOn = newline < 0 && offset + end < fileSize
    if (isSkipping || (goesOn && end - start === INBOX_READ_WINDOW_BYTES)) isSkipping = newline < 0
    else {
      const line = bytes.toString('utf8', start, end).trim()
      // JSON that breaks off at the end of the file is still being written.
      if (goesOn || (newline < 0 && isBrokenJson(line))) break
      const record = parseInboxLine(line)
      if (record)
        messages.push({ ...record, startOffset: offset + start, endOffset: offset + end, fileIdentity })
    }
    start = end
  }
  return { messages, cursor: { offset: offset + start, fileIdentity, isSkipping } }
}

async function readBytes(path: string, position: number, length: number): Promise<Buffer> {
  const file = await open(path)
  const { buffer, bytesRead } = await file
    .read(Buffer.alloc(length), 0, length, position)
    .finally(() => file.close())
  return buffer.subarray(0, bytesRead)
}

/** Without one the inbox is read from its start; rows that the desk has already aren't written again. */
async function readCursor(path: string): Promise<Cursor> {
  const saved = await readJsonFields(path)
  return {
    offset: Math.max(0, Math.trunc(numberOf(saved.offset) ?? 0)),
    fileIdentity: textOf(saved.file_identity),
    beginning: textOf(saved.beginning),
    isSkipping: saved.discarding_oversized === true,
  }
}

function writeCursor(
  path: string,
  member: string,
  { offset, fileIdentity, beginning, isSkipping }: Cursor,
): Promise<void> {
  const record = {
    schema: 'tarquen.member_chat_inbox_cursor.v1',
    member,
    offset,
    ...(offset > 0 && { discarding_oversized: isSkipping }),
    file_identity: fileIdentity,
    beginning,
    updated_at: new Date().toISOString(),
  }
  return writeDeskFile(path, `${JSON.stringify(record, null, 2)}\n`)
}
