/**
 * Collects telemetry lines and appends them together, so that logging costs its caller nothing. `flushSync` writes the
 * rest at the quit. Each line is written at most once.
 */
import fs from 'node:fs'
import { dirname } from 'node:path'
import type { QueueFileOperation } from '../base/files/fileQueue'

export interface TelemetryBufferOptions {
  filePath: string
  queueFileOperation: QueueFileOperation
  fsImpl?: Pick<typeof fs, 'promises' | 'mkdirSync' | 'appendFileSync'>
  /** How long the first line waits for others. */
  flushDelayMs?: number
  /** This many lines are written at once. */
  flushAtLines?: number
  /** A file larger than this is set aside before the next append. */
  maxBytes?: number
}

export interface TelemetryBuffer {
  /** Takes one complete line, with its line break. */
  push(line: string): void
  flush(): Promise<void>
  /** Writes all remaining lines before it returns. */
  flushSync(): void
}

export function createTelemetryBuffer({
  filePath,
  queueFileOperation,
  fsImpl = fs,
  flushDelayMs = 25,
  flushAtLines = 64,
  maxBytes = 8 * 1024 * 1024,
}: TelemetryBufferOptions): TelemetryBuffer {
  const previousFilePath = filePath.replace(/\.jsonl$/, '.1.jsonl')
  let pending: string[] = []
  let timer: NodeJS.Timeout | undefined
  /** Batches whose append hasn't started yet, which `flushSync` can still take. */
  const queued = new Set<{ text: string }>()

  function push(line: string) {
    pending.push(line)
    if (pending.length >= flushAtLines) flush()
    else timer ??= setTimeout(flush, flushDelayMs).unref()
  }

  async function flush() {
    const batch = { text: takePending() }
    if (!batch.text) return
    queued.add(batch)
    await queueFileOperation(filePath, async () => {
      await rotate()
      if (queued.delete(batch)) await fsImpl.promises.appendFile(filePath, batch.text)
    })
  }

  function flushSync() {
    const text = [...queued].map(batch => batch.text).join('') + takePending()
    queued.clear()
    if (!text) return
    try {
      fsImpl.mkdirSync(dirname(filePath), { recursive: true })
      fsImpl.appendFileSync(filePath, text)
    } catch {
      // A failure to log must not stop the work.
    }
  }

  function takePending(): string {
    clearTimeout(timer)
    timer = undefined
    const text = pending.join('')
    pending = []
    return text
  }

  async function rotate() {
    if (previousFilePath === filePath) return
    try {
      const { size } = await fsImpl.promises.stat(filePath)
      if (size > maxBytes) await fsImpl.promises.rename(filePath, previousFilePath)
    } catch {
      // If there is no file, or it can't be moved, lines are appended as usual.
    }
  }

  return { push, flush, flushSync }
}
