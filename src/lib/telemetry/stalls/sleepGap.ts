/**
 * Timers are late after a sleep just as after a blocked thread, and a Mac doesn't report its short wakes in the dark.
 * The two are distinguished at once by the used processor time, and later by the Mac's power log.
 */

import { numberOf } from '../../base/json/fields'
import type { Machine } from '../../base/machine'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'

export const IDLE_GAP_MIN_MS = 2000
export const IDLE_GAP_MAX_CPU_SHARE = 0.25
const SLEEP_SLACK_MS = 3000
const SLEEP_COVERS_LAG_SHARE = 0.5
/** The period that a row covers by default: one window of the lag monitor. */
const LEAD_IN_MS = 10_000
const PMSET_TIMEOUT_MS = 30_000
const PMSET_MAX_BUFFER = 64 * 1024 * 1024

const POWER_LINE =
  /^(\d{4}-\d\d-\d\d) (\d\d:\d\d:\d\d) ([+-]\d\d)(\d\d)[^\S\n]+(?:Sleep|Wake|DarkWake)[^\S\n]+(Entering Sleep|Wake from|DarkWake from)/gm

export interface SleepEvent {
  at: number
  kind: 'sleep' | 'wake'
}

export interface SleepWindow {
  sleepAt: number
  wakeAt: number
}

export interface LagWindow {
  maxLagMs: number
  cpuMs: number | null
  /** A handler is known to have blocked the thread. */
  blamed: boolean
}

export const looksLikeIdleGap = ({ maxLagMs, cpuMs, blamed }: LagWindow): boolean =>
  !blamed &&
  Number.isFinite(maxLagMs) &&
  maxLagMs >= IDLE_GAP_MIN_MS &&
  cpuMs !== null &&
  cpuMs >= 0 &&
  cpuMs < maxLagMs * IDLE_GAP_MAX_CPU_SHARE

export const cpuMsFromUsage = ({ user = Number.NaN, system = Number.NaN }: Partial<NodeJS.CpuUsage>) =>
  numberOf((user + system) / 1000)

/** Whether a row of the lag monitor ended with the wake from a sleep long enough to explain it. */
export function rowSpansSleep(row: Record<string, unknown>, windows: readonly SleepWindow[]): boolean {
  const ts = numberOf(row.ts)
  const lagMs = numberOf(row.maxLagMs)
  if (ts === null || lagMs === null) return false
  const span = Math.max(lagMs, numberOf(row.sinceLastTickMs) ?? lagMs + LEAD_IN_MS)
  return windows.some(
    ({ sleepAt, wakeAt }) =>
      wakeAt >= ts - span - SLEEP_SLACK_MS &&
      wakeAt <= ts + SLEEP_SLACK_MS &&
      wakeAt - sleepAt >= lagMs * SLEEP_COVERS_LAG_SHARE,
  )
}

export interface PowerLogNeeds {
  machine: Machine
  runProcessCapture: RunProcessCapture
}

/** The log has no entries before `from`. Null if there is no readable log. */
export async function loadMacSleepWindows({
  machine,
  runProcessCapture,
}: PowerLogNeeds): Promise<{ windows: SleepWindow[]; from: number } | null> {
  if (machine.platform !== 'darwin') return null
  const log = await runProcessCapture(machine.program('pmset'), ['-g', 'log'], {
    timeoutMs: PMSET_TIMEOUT_MS,
    maxOutput: PMSET_MAX_BUFFER + 1,
  }).catch(() => null)
  if (!log?.ok || log.stdout.length > PMSET_MAX_BUFFER) return null
  const events = parsePmsetLog(log.stdout)
  return events[0] ? { windows: sleepWindowsFromEvents(events), from: events[0].at } : null
}

export const parsePmsetLog = (text: string): SleepEvent[] =>
  [...text.matchAll(POWER_LINE)]
    .map(
      ([, date, time, hours, minutes, phrase]): SleepEvent => ({
        at: Date.parse(`${date}T${time}${hours}:${minutes}`),
        kind: phrase === 'Entering Sleep' ? 'sleep' : 'wake',
      }),
    )
    .filter(({ at }) => Number.isFinite(at))
    .sort((a, b) => a.at - b.at)

export function sleepWindowsFromEvents(events: readonly SleepEvent[]): SleepWindow[] {
  const windows: SleepWindow[] = []
  let sleepAt: number | undefined
  for (const { at, kind } of events) {
    if (kind === 'sleep') sleepAt ??= at
    else if (sleepAt !== undefined) {
      windows.push({ sleepAt, wakeAt: at })
      sleepAt = undefined
    }
  }
  return windows
}
