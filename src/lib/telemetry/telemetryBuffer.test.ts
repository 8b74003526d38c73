import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createTelemetryBuffer } from './telemetryBuffer'

test('a burst goes to the file together, 25 ms after its first line or at 64 lines', () => {
  vi.useFakeTimers()
  try {
    let batches = 0
    const queueFileOperation = async () => {
      batches++
    }
    const { push } = createTelemetryBuffer({ filePath: '/telemetry.jsonl', queueFileOperation })
    const pushed = (lines: number) => {
      for (let line = 0; line < lines; line++) push('{}\n')
      return batches
    }
    expect(pushed(63)).toBe(0)
    vi.advanceTimersByTime(24)
    expect(pushed(0)).toBe(0)
    vi.advanceTimersByTime(1)
    expect(pushed(0)).toBe(1)
    expect(pushed(65)).toBe(2)
    vi.advanceTimersByTime(25)
    expect(pushed(0)).toBe(3)
  } finally {
    vi.useRealTimers()
  }
})

test('the flush at quit writes every line once, whatever still waits in the queue', async () => {
  const filePath = join(temporaryFolder(), 'telemetry.jsonl')
  const { queueFileOperation } = createFileQueue()
  const { push, flush, flushSync } = createTelemetryBuffer({ filePath, queueFileOperation })
  const text = () => readFileSync(filePath, 'utf8')

  push('written\n')
  await flush()
  push('queued\n')
  const queued = flush()
  push('pending\n')
  flushSync()
  expect(text()).toBe('written\nqueued\npending\n')
  await queued
  flushSync()
  expect(text()).toBe('written\nqueued\npending\n')
})

test('lines whose folder could not be made wait for the flush at quit', async () => {
  const folder = join(temporaryFolder(), 'data')
  writeFileSync(folder, 'in the way')
  const filePath = join(folder, 'telemetry.jsonl')
  const { push, flush, flushSync } = createTelemetryBuffer({ filePath, ...createFileQueue() })
  push('line\n')
  await flush()
  rmSync(folder)
  flushSync()
  expect(readFileSync(filePath, 'utf8')).toBe('line\n')
})

test('a log that has grown too large is set aside, in place of the one before', async () => {
  const folder = temporaryFolder()
  const filePath = join(folder, 'telemetry.jsonl')
  const previous = join(folder, 'telemetry.1.jsonl')
  const { push, flush } = createTelemetryBuffer({ filePath, maxBytes: 4, ...createFileQueue() })
  const append = (line: string) => {
    push(line)
    return flush()
  }
  await append('one\n')
  await append('two\n')
  expect(existsSync(previous)).toBe(false)
  await append('three\n')
  await append('four\n')
  expect([previous, filePath].map(file => readFileSync(file, 'utf8'))).toEqual(['three\n', 'four\n'])
})
