import { tmpdir } from 'node:os'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { createProcessCapture } from '../../base/process/runProcessCapture'
import { loadMacSleepWindows, rowSpansSleep } from './sleepGap'

test('the sleeps of a Mac are read from its power log', async () => {
  const mac = fakeMac()
  const runProcessCapture = createProcessCapture({
    agentPathEnv: () => process.env,
    defaultSpawnCwdAsync: async () => tmpdir(),
  })
  const load = () => loadMacSleepWindows({ machine: mac.machine, runProcessCapture })
  expect(await load()).toBeNull()

  const stdout = `2026-03-05 01:00:00 +0100 Wake                \tWake from Deep Idle
2026-03-05 02:10:44 +0100 Sleep               \tEntering Sleep state due to 'Idle Sleep'
2026-03-05 02:11:00 +0100 Wake Requests       \t[*process=timed]
2026-03-05 02:12:00 +0100 Sleep               \tEntering Sleep state due to 'Maintenance Sleep'
2026-03-04 18:00:00 -0800 DarkWake            \tDarkWake from Deep Idle
2026-03-05 04:00:00 +0100 Sleep               \tEntering Sleep state due to 'Clamshell Sleep'`
  mac.answer('pmset', { stdout })
  expect(await load()).toEqual({
    from: Date.parse('2026-03-05T00:00:00Z'),
    windows: [{ sleepAt: Date.parse('2026-03-05T01:10:44Z'), wakeAt: Date.parse('2026-03-05T02:00:00Z') }],
  })
  mac.answer('pmset', { stdout, status: 1 })
  expect(await load()).toBeNull()
})

const lag = { ts: 0, maxLagMs: 20_000, sinceLastTickMs: 30_000 }
const profile = { ts: 0, maxLagMs: 5000 }

test.each([
  [lag, -33_000, 10_000, true],
  [lag, -33_001, 10_000, false],
  [lag, 3001, 10_000, false],
  [lag, 0, 9999, false],
  [profile, -18_000, 2500, true],
  [profile, -18_001, 2500, false],
])('%o and a wake at %i after %i ms of sleep: %s', (row, wakeAt, sleptMs, isExplained) => {
  expect(rowSpansSleep(row, [{ sleepAt: wakeAt - sleptMs, wakeAt }])).toBe(isExplained)
})
