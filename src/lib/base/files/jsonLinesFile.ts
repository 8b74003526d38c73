/**
 * Files that hold one JSON record a line and only grow. Several processes append to them and any of them may die in the
 * middle of a line, so readers skip what is no record and writers begin on a fresh line. Only a missing file is empty.
 */
import { appendFileSync, closeSync, fstatSync, mkdirSync, openSync, readSync } from 'node:fs'
import { type FileHandle, mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { ifMissing } from '../errors'
import type { Fields } from '../json/fields'
import { isRecord, jsonOf } from '../json/json'

const LINE_FEED = 0x0a
const SLICE_BYTES = 256 * 1024

export interface AppendOptions {
  /** The permissions of a file that is new. */
  mode?: number
}

/** How far a file has been read. It can be saved, to go on after a restart. */
export interface ReadPosition {
  offset: number
  /** Tells the file from one that has taken its name since. */
  inode: number
}

/** With `flush` it settles only when the lines would survive a power cut. */
export async function appendJsonLines(
  file: string,
  rows: readonly object[],
  { mode, flush }: AppendOptions & { flush?: boolean } = {},
) {
  await mkdir(dirname(file), { recursive: true })
  const handle = await open(file, 'a+', mode)
  try {
    await appendToOpenFile(handle, rows)
    if (flush) await handle.sync()
  } finally {
    await handle.close()
  }
}

/** For a caller with rules of its own for opening a file. The handle must read and append. */
export async function appendToOpenFile(handle: FileHandle, rows: readonly object[]): Promise<void> {
  const { size } = await handle.stat()
  const [lastByte] = await readBytes(handle, Math.max(0, size - 1), size)
  const bytes = Buffer.from(linesAfter(lastByte, rows))
  // One call of the system, so that no other writer's line lands inside. The rest of a short write fails or completes it.
  const { bytesWritten } = await handle.write(bytes)
  if (bytesWritten < bytes.length) await handle.appendFile(bytes.subarray(bytesWritten))
}

/** Blocks the thread: for a script, an exit handler, or a change in which nothing else may come between. */
export function appendJsonLinesSync(file: string, rows: readonly object[], { mode }: AppendOptions = {}) {
  mkdirSync(dirname(file), { recursive: true })
  const descriptor = openSync(file, 'a+', mode)
  try {
    const { size } = fstatSync(descriptor)
    const last = Buffer.of(LINE_FEED)
    if (size > 0) readSync(descriptor, last, 0, 1, size - 1)
    appendFileSync(descriptor, linesAfter(last[0], rows))
  } finally {
    closeSync(descriptor)
  }
}

/** The records, oldest first; with `tailBytes`, those that lie wholly within the file's last bytes. */
export async function readJsonLinesFile(file: string, { tailBytes = Infinity } = {}): Promise<Fields[]> {
  const rows = await withFile(file, 'r', async handle => {
    const { size } = await handle.stat()
    if (size <= tailBytes) return parseInSlices(await readBytes(handle, 0, size))
    // One byte more tells whether the tail begins with a whole line.
    const bytes = await readBytes(handle, size - tailBytes - 1, size)
    const firstBreak = bytes.indexOf(LINE_FEED)
    return firstBreak < 0 ? [] : parseInSlices(bytes.subarray(firstBreak))
  })
  return rows ?? []
}

export const parseJsonLines = (text: string): Fields[] => text.split('\n').map(jsonOf).filter(isRecord)

/**
 * Cuts off a last line that a crash tore, or closes one that lacks only its line feed. Only for a file's one writer:
 * another's unfinished line looks the same.
 */
export async function repairTornTail(file: string): Promise<void> {
  await withFile(file, 'r+', async handle => {
    const bytes = await handle.readFile()
    const end = bytes.lastIndexOf(LINE_FEED) + 1
    if (end === bytes.length) return
    if (jsonOf(bytes.toString('utf8', end)) === undefined) await handle.truncate(end)
    else await handle.write('\n', bytes.length)
  })
}

/**
 * The whole lines of any text file that came after a position; an unfinished one waits for the next call. A file that was
 * replaced or has shrunk is read from its start.
 */
export async function readNewLines(file: string, after?: ReadPosition) {
  const read = await withFile(file, 'r', async handle => {
    const { size, ino } = await handle.stat()
    const start = after?.inode === ino && after.offset <= size ? after.offset : 0
    const bytes = await readBytes(handle, start, size)
    const length = bytes.lastIndexOf(LINE_FEED) + 1
    const position: ReadPosition = { offset: start + length, inode: ino }
    return { text: bytes.toString('utf8', 0, length), position }
  })
  return read ?? { text: '', position: undefined }
}

/** A long log would hold the thread for too long in one piece. */
export async function parseInSlices(bytes: Buffer): Promise<Fields[]> {
  const rows: Fields[] = []
  for (let start = 0; start < bytes.length; ) {
    if (start > 0) await nextTurn()
    const end = bytes.indexOf(LINE_FEED, start + SLICE_BYTES) + 1 || bytes.length
    for (const row of parseJsonLines(bytes.toString('utf8', start, end))) rows.push(row)
    start = end
  }
  return rows
}

const linesAfter = (lastByte: number | undefined, rows: readonly object[]): string =>
  ((lastByte ?? LINE_FEED) === LINE_FEED ? '' : '\n') + rows.map(row => `${JSON.stringify(row)}\n`).join('')

async function withFile<Value>(file: string, flags: string, work: (handle: FileHandle) => Promise<Value>) {
  const handle = await open(file, flags).catch(ifMissing)
  return handle && work(handle).finally(() => handle.close())
}

async function readBytes(handle: FileHandle, start: number, end: number): Promise<Buffer> {
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(end - start), 0, end - start, start)
  return buffer.subarray(0, bytesRead)
}
