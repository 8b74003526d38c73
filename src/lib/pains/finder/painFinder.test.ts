import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { daysAgo, logsOf, NOON, rows, sweptAt } from '../../../../test/support/painLogs'
import { hundredTurns, rowsIn } from '../../../../test/support/painsAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { appendJsonLinesSync } from '../../base/files/jsonLinesFile'
import { painFiles } from '../painFiles'
import { createPainFinder, type PainFinderNeeds } from './painFinder'
import { startPainTimers } from './painTimers'
import { sanitize } from './sanitize'

function finderWith(needs: Partial<PainFinderNeeds> = {}) {
  const dataFolder = temporaryFolder()
  const finder = createPainFinder({ dataFolder, personName: 'Ann', now: () => NOON, ...needs })
  return { finder, files: painFiles(dataFolder), telemetry: join(dataFolder, 'telemetry.jsonl') }
}

test('a day has one report, whatever the sweep, the handoff and the sleep log do', async () => {
  const fails = () => Promise.reject(new Error('no room in /Users/ann/x'))
  const sweep = { maybeSweep: vi.fn(fails) }
  const { finder, files, telemetry } = finderWith({
    loadSleepWindows: fails,
    sweep,
    handoff: { afterReport: fails },
  } as never)
  appendJsonLinesSync(telemetry, hundredTurns(daysAgo(0.1), 10))
  await finder.run({ write: false })
  expect(existsSync(files.report)).toBe(false)

  const [report, joined] = await Promise.all([finder.maybeRun(), finder.maybeRun()])
  expect(joined).toBe(report)
  expect(JSON.parse(readFileSync(files.report, 'utf8'))).toMatchObject({
    date: '2026-03-10',
    sources: ['telemetry.jsonl'],
    topActive: { id: 'turns.engine_error', score: 15, owner: 'devin-engine-owner' },
    pains: [{ rank: 1, trend: { direction: 'new', previousScore: 0, scoreDelta: 15 } }],
    loop: { error: 'no room in ~/x' },
  })
  expect(await finder.maybeRun()).toBeNull()
  expect(sweep.maybeSweep).toHaveBeenCalledOnce()
  expect(rowsIn(files.history).map(Object.keys)).toEqual([['date', 'generatedAt', 'top', 'pains']])

  writeFileSync(files.report, '{"date":')
  expect(await finder.maybeRun()).not.toBeNull()
})

test('no log, an empty one, and the end of a long one', async () => {
  const { finder, telemetry } = finderWith()
  expect(await finder.run()).toMatchObject({
    sources: [],
    rowsScanned: 0,
    sleepLog: null,
    top: null,
    pains: [],
  })
  writeFileSync(telemetry, '')
  expect((await finder.run()).sources).toEqual(['telemetry.jsonl'])
  writeFileSync(telemetry, `${`${'{"ts":1}'.padEnd(999)}\n`.repeat(10_000)}{"torn`)
  expect((await finder.run()).rowsScanned).toBe(Math.floor((8 * 2 ** 20) / 1000))
})

test.each([
  [2, 'down'],
  [3, 'flat'],
  [5, 'flat'],
  [6, 'up'],
])('%i today after 4 yesterday is %s', async (today, direction) => {
  const telemetry = [...hundredTurns(daysAgo(1.5), 4), ...hundredTurns(daysAgo(0.5), today)]
  expect((await logsOf({ telemetry }).report()).pains).toMatchObject([
    { trend: { direction, previousScore: 6 } },
  ])
})

test('silence is a fix only where the failure had its chance', async () => {
  const failures = hundredTurns(daysAgo(3), 10)
  expect((await logsOf({ telemetry: failures }).report()).pains).toMatchObject([
    { active: true, unobserved: true, daysSinceLast: 3, trend: { direction: 'unobserved' } },
  ])
  expect(await logsOf({ telemetry: [...failures, ...rows(1, 'turn_start')] }).report()).toMatchObject({
    topActive: null,
    pains: [{ active: false, trend: { direction: 'quiet' } }],
  })
})

test("many red tests of one owner push out neither another's nor what the person suffers", async () => {
  const names = [...Array.from({ length: 30 }, (_, number) => `acp-${number}`), 'voice-a', 'voice-b']
  const gates = [sweptAt(NOON, Object.fromEntries(names.map(name => [name, 'fail'])))]
  const { pains } = await logsOf({ gates, telemetry: hundredTurns(NOON, 1) }).report()
  expect(pains).toHaveLength(13)
  expect(pains.slice(10).map(({ id }) => id)).toEqual(['gate.voice-a', 'gate.voice-b', 'turns.engine_error'])
})

test.each([
  ['GET https://ann:pw@mail.example:8443/x?key=1 failed', 'GET https://mail.example:8443 failed'],
  ['(http://[bad) "/v2/mail?q=tax" a/api/b', '(url) "/api/..." a/api/b'],
  [`  key\n${'k'.repeat(28)} of ann+a@mail.example `, 'key <token> of <email>'],
])('%s is told without its secrets', (text, sanitized) => expect(sanitize(text)).toBe(sanitized))

test('it runs 90 s after the launch and at every 04:00, syncs hourly, and outlives failures', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 3) })
  onTestFinished(() => void vi.useRealTimers())
  const runs: string[] = []
  const finder = {
    async maybeRun() {
      runs.push(new Date().toTimeString().slice(0, 8))
      throw new Error('The disk is full.')
    },
    syncHandoffs: vi.fn(async () => null),
  }
  const end = startPainTimers({ painFinder: async () => finder, sinceLaunchMs: 2000 })
  await vi.advanceTimersByTimeAsync(26 * 3_600_000)
  expect(runs).toEqual(['03:01:28', '04:00:00', '04:00:00'])
  expect(finder.syncHandoffs).toHaveBeenCalledTimes(26)
  end()
  expect(vi.getTimerCount()).toBe(0)
})
