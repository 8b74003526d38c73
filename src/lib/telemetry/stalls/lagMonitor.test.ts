import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMainLoopLagMonitor } from './lagMonitor'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const callFrame = { functionName: 'parse', url: 'file:///app/dist/main.js', lineNumber: 4 }

function monitored() {
  const logTelemetry = vi.fn()
  const blame = vi.fn(() => '')
  const delays = { enable: vi.fn(), disable: vi.fn(), reset: vi.fn(), percentile: () => 60e6, max: 0 }
  const profiler = {
    start: vi.fn(),
    stop: vi.fn(),
    take: vi.fn().mockReturnValue({ nodes: [{ id: 1, hitCount: 9, callFrame }] }),
  }
  const clocks = { wall: 0, monotonic: 0, cpu: 0 }
  const monitor = createMainLoopLagMonitor({
    logTelemetry,
    stallAttribution: { blame },
    profiler,
    delays,
    readClocks: () => ({ ...clocks }),
  })
  monitor.setActive(true)

  /** Simulates one window, and returns the kinds that it has logged. */
  async function window({ lag = 3000, cpu = 3000, slept = 0, where = '' } = {}) {
    logTelemetry.mockClear()
    blame.mockReturnValue(where)
    delays.max = lag * 1e6
    clocks.wall += 10_000 + slept
    clocks.monotonic += 10_000
    clocks.cpu += cpu
    await vi.advanceTimersByTimeAsync(10_000)
    return logTelemetry.mock.calls.map(([kind]) => kind)
  }
  /** The number of frozen windows before the first reported one. */
  async function skipped(count = 0): Promise<number> {
    return count > 5 || (await window()).length > 0 ? count : skipped(count + 1)
  }
  return { monitor, window, skipped, logTelemetry, profiler }
}

const FREEZE = ['main_loop_lag', 'main_stall_profile']

test.each([
  [{ lag: 249 }, [], 0],
  [{ lag: 250 }, FREEZE, 0],
  [{ lag: 2000, cpu: 499 }, ['main_loop_idle_gap'], 0],
  [{ lag: 2000, cpu: 500 }, FREEZE, 0],
  [{ lag: 1999, cpu: 0 }, FREEZE, 0],
  [{ lag: 2000, cpu: 0, where: 'ipc:x 2000ms' }, FREEZE, 0],
  [{ lag: 45_000 }, [], 1],
  [{ slept: 6000 }, [], 1],
])('a window of %o logs %o, and %i after it are skipped', async (facts, kinds, skippedAfter) => {
  const { window, skipped } = monitored()
  expect(await skipped()).toBe(3)
  expect(await window(facts)).toEqual(kinds)
  expect(await skipped()).toBe(skippedAfter)
})

test('a freeze names the handler and the frames', async () => {
  const { window, skipped, logTelemetry } = monitored()
  await skipped()
  const where = 'ipc:x 700ms'
  await window({ lag: 700, where })
  expect(logTelemetry.mock.calls.map(call => call[1])).toEqual([
    { maxLagMs: 700, p95LagMs: 60, windowMs: 10_000, sinceLastTickMs: 10_000, where },
    { maxLagMs: 700, frames: 'parse@dist/main.js:5x9', where },
  ])
})

test('nothing runs while it is inactive, and what is still to be skipped waits', async () => {
  const { monitor, window, skipped, profiler } = monitored()
  await window()
  monitor.setActive(false)
  expect(await skipped()).toBeGreaterThan(5)
  expect(profiler.stop).toHaveBeenCalledOnce()
  monitor.setActive(true)
  expect(await skipped()).toBe(2)

  monitor.setActive(false)
  monitor.setActive(true)
  expect(await skipped()).toBe(1)
  monitor.grace()
  expect(await skipped()).toBe(2)
})
