/**
 * Measures in windows of ten seconds how long the main thread was blocked, and logs those in which it froze, with the
 * cause. The owner decides when to measure.
 */
import { type IntervalHistogram, monitorEventLoopDelay } from 'node:perf_hooks'
import type { StallAttribution } from '../../security/stallAttribution'
import type { LogTelemetry } from '../logTelemetry'
import type { CpuProfiler } from './profiler'
import { cpuMsFromUsage, looksLikeIdleGap } from './sleepGap'
import { FRAMES_MAX_CHARS, stallProfileTopFrames } from './topFrames'

export const MAIN_LOOP_LAG_WINDOW_MS = 10_000
export const MAIN_LOOP_LAG_REPORT_MS = 250
const DELAY_RESOLUTION_MS = 50
/** Our own code never takes this long, so the computer must have slept. */
const LAG_ARTIFACT_CAP_MS = 45_000
/** The wall clock continues during sleep. If it is this far ahead of the monotonic clock, the computer has slept. */
const CLOCK_GAP_MS = 5000
/** The number of windows that aren't reported, as everything is slow then. */
const SKIPPED = { atLaunch: 3, afterWaking: 2, whenActivated: 1, afterSleep: 1 }

export interface LagMonitorNeeds {
  logTelemetry: LogTelemetry
  stallAttribution: Pick<StallAttribution, 'blame'>
  profiler: CpuProfiler | null
  delays?: Pick<IntervalHistogram, 'enable' | 'disable' | 'reset' | 'percentile' | 'max'>
  readClocks?: () => Clocks
}

export interface Clocks {
  wall: number
  monotonic: number
  cpu: number | null
}

export interface LagMonitor {
  setActive(active: boolean): void
  /** Called when the computer has woken, or its screen was unlocked. */
  grace(): void
}

export function createMainLoopLagMonitor({
  logTelemetry,
  stallAttribution,
  profiler,
  delays = monitorEventLoopDelay({ resolution: DELAY_RESOLUTION_MS }),
  readClocks = processClocks,
}: LagMonitorNeeds): LagMonitor {
  let ticks: NodeJS.Timeout | undefined
  let isProfiling = false
  let toSkip = SKIPPED.atLaunch
  let last = readClocks()

  return {
    setActive(active) {
      if (active === Boolean(ticks)) return
      if (active) activate()
      else deactivate()
    },
    grace() {
      toSkip = Math.max(toSkip, SKIPPED.afterWaking)
      delays.reset()
    },
  }

  function activate() {
    delays.enable()
    delays.reset()
    last = readClocks()
    toSkip = Math.max(toSkip, SKIPPED.whenActivated)
    ticks = setInterval(endWindow, MAIN_LOOP_LAG_WINDOW_MS).unref()
  }

  /**
   * Starting the profiler itself blocks the thread, and a person who has just come back wants to continue. So it starts
   * after the first window, which is never reported.
   */
  function endWindow() {
    const maxLagMs = reportWindow()
    if (isProfiling) reportProfile(maxLagMs)
    else profiler?.start()
    isProfiling = true
  }

  function deactivate() {
    clearInterval(ticks)
    ticks = undefined
    delays.disable()
    if (isProfiling) profiler?.stop()
    isProfiling = false
  }

  /** Returns how long the thread was frozen, if it was. */
  function reportWindow(): number | undefined {
    const maxLagMs = Math.round(delays.max / 1e6)
    const p95LagMs = Math.round(delays.percentile(95) / 1e6)
    delays.reset()
    const before = last
    last = readClocks()
    const sinceLastTickMs = last.wall - before.wall

    if (sinceLastTickMs - (last.monotonic - before.monotonic) > CLOCK_GAP_MS) toSkip = SKIPPED.afterSleep
    else if (toSkip > 0) toSkip--
    else if (Math.max(maxLagMs, sinceLastTickMs) >= LAG_ARTIFACT_CAP_MS) toSkip = SKIPPED.afterSleep
    else if (maxLagMs >= MAIN_LOOP_LAG_REPORT_MS) {
      const window = { windowMs: MAIN_LOOP_LAG_WINDOW_MS, sinceLastTickMs }
      const cpuMs = last.cpu === null || before.cpu === null ? null : last.cpu - before.cpu
      const where = blame(MAIN_LOOP_LAG_WINDOW_MS + 500)
      if (!looksLikeIdleGap({ maxLagMs, cpuMs, blamed: Boolean(where) })) {
        logTelemetry('main_loop_lag', { maxLagMs, p95LagMs, ...window, ...(where && { where }) })
        return maxLagMs
      }
      logTelemetry('main_loop_idle_gap', { maxLagMs, cpuMs: Math.round(cpuMs!), ...window })
    }
  }

  /** Each profile covers one window, and is logged only for a freeze. */
  function reportProfile(maxLagMs: number | undefined) {
    const profile = profiler?.take()
    const frames = profile && maxLagMs && stallProfileTopFrames(profile).slice(0, FRAMES_MAX_CHARS)
    if (!frames) return
    const where = blame(MAIN_LOOP_LAG_WINDOW_MS * 1.5)
    logTelemetry('main_stall_profile', { maxLagMs, frames, ...(where && { where }) })
  }

  function blame(spanMs: number): string {
    const { wall } = readClocks()
    return stallAttribution.blame(wall - spanMs, wall)
  }
}

const processClocks = (): Clocks => ({
  wall: Date.now(),
  monotonic: performance.now(),
  cpu: cpuMsFromUsage(process.cpuUsage()),
})
