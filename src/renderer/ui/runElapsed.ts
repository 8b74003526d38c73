/** How long something has been running: one format, one check of start times, for every label that says so. */

import { DAY_MS } from '../../lib/base/durations'

const OLDEST_MS = 7 * DAY_MS
/** Clocks of other processes and files may go a little ahead. */
const AHEAD_MS = 60_000
/** Numbers from here on are milliseconds since the epoch; smaller ones, from `FIRST_SECOND` on, are seconds. */
const FIRST_MILLISECOND = 1e12
const FIRST_SECOND = 1e9

/** "42s", "3m 5s", "2h 14m". */
export function formatElapsed(ms: number): string {
  const seconds = Number.isFinite(ms) && ms > 0 ? Math.floor(ms / 1000) : 0
  const minutes = Math.floor(seconds / 60)
  if (minutes === 0) return `${seconds}s`
  return minutes < 60 ? `${minutes}m ${seconds % 60}s` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

/** A start time in milliseconds; nothing when it can't be when something began that still runs. */
export function parseRunTimestamp(value: unknown, now = Date.now(), maxAge = OLDEST_MS): number | undefined {
  const time = timeOf(value)
  return time !== undefined && time <= now + AHEAD_MS && time >= now - maxAge ? time : undefined
}

function timeOf(value: unknown): number | undefined {
  if (typeof value === 'string' && value.trim()) {
    const time = Date.parse(value)
    return time >= FIRST_MILLISECOND ? time : undefined
  }
  if (typeof value !== 'number' || !Number.isFinite(value)) return undefined
  if (value >= FIRST_MILLISECOND) return value
  return value >= FIRST_SECOND ? value * 1000 : undefined
}

export interface GoalTimes {
  now?: number
  /** What the engine has counted up to `updatedAt`. */
  timeUsedSeconds?: number
  running?: boolean
  runStartedAt?: unknown
  updatedAt?: unknown
  createdAt?: unknown
}

/** How long a goal has been pursued. */
export function goalElapsedMs(goal: GoalTimes): number | undefined {
  const { now = Date.now(), timeUsedSeconds, running, runStartedAt, updatedAt, createdAt } = goal
  const isCounted = timeUsedSeconds !== undefined && Number.isFinite(timeUsedSeconds) && timeUsedSeconds >= 0
  const counted = isCounted ? Math.round(timeUsedSeconds * 1000) : undefined
  if (!running) return counted
  const start =
    parseRunTimestamp(runStartedAt, now) ?? parseRunTimestamp(isCounted ? updatedAt : createdAt, now)
  return start === undefined ? counted : (counted ?? 0) + Math.max(0, now - start)
}
