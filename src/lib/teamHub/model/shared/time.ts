import { numberOf } from '../../../base/json/fields'

/** Sorts after every real time. */
const NO_TIME = Number.MAX_SAFE_INTEGER

export function numericTimestamp(value: unknown): number | null {
  if (typeof value !== 'string') return numberOf(value)
  // Date.parse alone finds a date in "5" and in "tick 12".
  return /^\s*\d{4}-\d\d/.test(value) ? numberOf(Date.parse(value.trim())) : null
}

export const modelNow = (now: unknown): number => numericTimestamp(now) ?? Date.now()

export const nextRunTime = (value: unknown): number => numericTimestamp(value) ?? NO_TIME

export const formatNextRunAt = (value: unknown): string => shortIsoTime(value) ?? 'scheduled'

export const formatLastMovedAt = (value: unknown): string => shortIsoTime(value) ?? 'No movement yet'

/** Null also for a number that lies beyond the calendar. */
export const isoTime = (value: unknown): string | null =>
  new Date(numericTimestamp(value) ?? Number.NaN).toJSON()

const shortIsoTime = (value: unknown) => isoTime(value)?.replace('.000Z', 'Z')
