/**
 * The order in which files are written. Many handlers, timers and watchers write the same files from one thread;
 * each file path has its own chain here, so that two writes of one file never overlap and a read-change-write
 * sees what the write before it left. Different paths never wait for each other.
 */
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createKeyedQueue } from '../async/keyedQueue'
import { writeFileAtomic } from './writeFileAtomic'

export type QueueFileOperation = (
  filePath: string,
  operation: () => Promise<unknown>,
  makeFolder?: (folder: string) => Promise<unknown>,
) => Promise<void>
export type QueueFileWrite = (
  filePath: string,
  data: string | Uint8Array,
  encoding?: BufferEncoding,
) => Promise<void>

export interface FileQueue {
  /**
   * Runs `operation` after everything queued earlier for the same path text, with the parent folder in place.
   * The promise settles when it has ended and never rejects: who must know how it went uses `inFileQueue`.
   * `makeFolder` is for a folder that can't just be made.
   */
  queueFileOperation: QueueFileOperation
  /**
   * Replaces the whole file in one step, keeping its mode. It NEVER REJECTS, not even on a full disk, so it is only for
   * what may be lost. Whatever a person is told is saved goes through `createJsonFile` or `inFileQueue`.
   */
  queueFileWrite: QueueFileWrite
}

export function createFileQueue(): FileQueue {
  const inTurn = createKeyedQueue()

  const queueFileOperation: QueueFileOperation = (filePath, operation, makeFolder = makePlainFolder) =>
    inTurn(filePath, async () => {
      await makeFolder(dirname(filePath))
      await operation()
    }).catch(noop)

  return {
    queueFileOperation,
    queueFileWrite: (filePath, data, encoding = 'utf8') =>
      queueFileOperation(filePath, () => writeFileAtomic(filePath, data, { encoding })),
  }
}

/** Runs an operation in its turn for this file, and answers or fails as it does. */
export async function inFileQueue<Result>(
  queueFileOperation: QueueFileOperation,
  file: string,
  operation: () => Promise<Result>,
  withoutFolder = `${file} can't be written.`,
): Promise<Result> {
  let running = undefined as Promise<Result> | undefined
  await queueFileOperation(file, () => {
    running = operation()
    return running
  })
  // The queue leaves an operation out when it can't make the folder.
  if (!running) throw new Error(withoutFolder)
  return running
}

const makePlainFolder = (folder: string) => mkdir(folder, { recursive: true })

const noop = () => {}
