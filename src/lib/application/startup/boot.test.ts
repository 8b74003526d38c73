import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { beginBoot } from './boot'
import { evaluatePriorMarker, MARKER_FILENAME } from './bootMarker'
import { createBootTiming, numericMarks } from './bootTiming'

const NOW = Date.UTC(2026, 0, 20)
const MINUTE = 60_000

test('a start that never reached its first page is reported by the next one, once', () => {
  const dataFolder = temporaryFolder()
  const log: unknown[] = []
  const launch = (version: string) => {
    const logTelemetry = (kind: string, fields?: object) => log.push([kind, fields])
    return beginBoot({ dataFolder, version, dev: false, rawEmitBootTelemetry: logTelemetry, logTelemetry })
  }
  const marker = () => JSON.parse(readFileSync(join(dataFolder, MARKER_FILENAME), 'utf8'))

  launch('1.0.0')
  expect(marker()).toMatchObject({ version: '1.0.0', pid: process.pid, status: 'in_progress', dev: false })
  // The process of that launch has gone.
  writeFileSync(join(dataFolder, MARKER_FILENAME), JSON.stringify({ ...marker(), pid: 2 ** 30 }))

  const second = launch('1.1.0')
  second.markSince('appReadyMs')
  second.pageLoaded()
  second.pageLoaded()
  launch('1.1.0')

  const number = expect.any(Number)
  expect(log).toEqual([
    ['boot_start', { version: '1.0.0' }],
    ['boot_crash_detected', { version: '1.0.0', agoMs: number }],
    ['boot_start', { version: '1.1.0' }],
    [
      'boot_complete',
      {
        version: '1.1.0',
        durationMs: number,
        processToMainMs: number,
        firstRun: false,
        newVersion: true,
        appReadyMs: number,
      },
    ],
    ['boot_start', { version: '1.1.0' }],
  ])
})

const unfinished = { version: '1.0.0', ts: NOW - 5 * MINUTE, pid: 7, status: 'in_progress', dev: false }

test.each([
  ['its process has gone', unfinished, { version: '1.0.0', agoMs: 5 * MINUTE }],
  ['without a version', { ...unfinished, version: '' }, { version: 'unknown', agoMs: 5 * MINUTE }],
  ['it still runs', { ...unfinished, pid: 1 }, null],
  ['a development build', { ...unfinished, dev: true }, null],
  ['it got through', { ...unfinished, status: 'completed' }, null],
  ['eight days ago', { ...unfinished, ts: NOW - 8 * 24 * 60 * MINUTE }, null],
  ['in the future', { ...unfinished, ts: NOW + 1 }, null],
  ['no marker', null, null],
])('what the marker of an earlier launch tells: %s', (_, marker, crash) => {
  expect(evaluatePriorMarker({ marker, now: NOW, isPidAlive: pid => pid === 1 })).toEqual(crash)
})

test.each([
  ['a page has loaded', 2_000, 3_500],
  ['no page ever loads', Number.POSITIVE_INFINITY, 11_500],
])('work that can wait begins after the first paint: %s', async (_, loadedAt, beginsAt) => {
  vi.useFakeTimers({ now: 0 })
  try {
    const { afterFirstPaint, markFirstPaint } = createBootTiming({ startedAt: 0, uptimeMs: 0 })
    const begun: number[] = []
    afterFirstPaint(() => {
      throw new Error('a job that fails')
    })
    afterFirstPaint(() => begun.push(Date.now()))
    if (Number.isFinite(loadedAt)) setTimeout(markFirstPaint, loadedAt)
    await vi.advanceTimersByTimeAsync(20_000)
    expect(begun).toEqual([beginsAt])
  } finally {
    vi.useRealTimers()
  }
})

test('no text can ride on the timing marks', () => {
  const marks = { appReadyMs: 12.6, early: -3, firstRun: true, note: 'text', mark1: 1, never: Number.NaN }
  expect(numericMarks(marks)).toEqual({ appReadyMs: 13, early: 0, firstRun: true })
})
