/** Weeks begin on Monday and are counted in UTC, so that a file reads the same on every machine. Dates are "YYYY-MM-DD". */

import { DAY_MS } from '../../base/durations'
import { textOf } from '../../base/json/fields'

export const addDays = (date: string, days: number): string =>
  new Date(Date.parse(date) + days * DAY_MS).toISOString().slice(0, 10)

/** Null for what is no time. */
export function weekStart(value: unknown): string | null {
  const time = value instanceof Date ? value : new Date(textOf(value))
  if (Number.isNaN(time.getTime())) return null
  return addDays(time.toISOString().slice(0, 10), -((time.getUTCDay() + 6) % 7))
}

/** Their Mondays, oldest first; the last is that of the week which holds `now`. */
export function lastWeeks(now: Date, weeks: number): string[] {
  const monday = weekStart(now)
  return monday ? Array.from({ length: weeks }, (_, index) => addDays(monday, (index + 1 - weeks) * 7)) : []
}

export const weekLabel = (date: string): string =>
  `week of ${new Date(date).toLocaleDateString('en-US', { month: 'short', day: 'numeric', timeZone: 'UTC' })}`
