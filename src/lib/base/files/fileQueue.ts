/**
 * The order in which files are written. Many handlers, timers and watchers write the same files from one thread;
 * each file path has its own chain here, so that two writes of one file never overlap and a read-change-write
 * sees what the write before it left. Different paths never wait for each other.
 */
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import writeFileAtomic from 'write-file-atomic'

export type QueueFileOperation = (filePath: string, operation: () => Promise<unknown>) => Promise<void>
export type QueueFileWrite = (
  filePath: string,
  data: string | Uint8Array,
  encoding?: BufferEncoding,
) => Promise<void>

export interface FileQueue {
  /**
   * Runs `operation` after everything queued earlier for the same path text, with the parent folder in place.
   * The promise settles when it has ended and never rejects: who must know how it went records it inside.
   */
  queueFileOperation: QueueFileOperation
  /** Replaces the whole file in one step, keeping its mode. Readers never see half of it. */
  queueFileWrite: QueueFileWrite
}

export function createFileQueue(): FileQueue {
  const fileOperationQueues = new Map<string, Promise<void>>()

  function queueFileOperation(filePath: string, operation: () => Promise<unknown>): Promise<void> {
    const before = fileOperationQueues.get(filePath) ?? Promise.resolve()
    const step = before
      .then(() => mkdir(dirname(filePath), { recursive: true }))
      .then(operation)
      // One failed write must not stop the next one.
      .then(noop, noop)
      .then(() => {
        if (fileOperationQueues.get(filePath) === step) fileOperationQueues.delete(filePath)
      })
    fileOperationQueues.set(filePath, step)
    return step
  }

  return {
    queueFileOperation,
    queueFileWrite: (filePath, data, encoding = 'utf8') =>
      queueFileOperation(filePath, () => writeFileAtomic(filePath, data as string | Buffer, { encoding })),
  }
}

const noop = () => {}
