/** The person's calendar day, not that of UTC. */
import { DAY_MS, MINUTE_MS } from '../durations'

/** They are slow to make. */
const formats = new Map<string, Intl.DateTimeFormat>()

/** Such as 2025-06-09; empty for what is no time, or no time zone. */
export function localDayKey(time: Date | number | string, timeZone?: string): string {
  try {
    const date = new Date(time)
    // The machine's own zone may change while we run, and a format would keep the old one.
    if (!timeZone) return new Date(+date - date.getTimezoneOffset() * MINUTE_MS).toISOString().slice(0, 10)
    const parts = formatFor(timeZone).formatToParts(date)
    return ['year', 'month', 'day'].map(type => parts.find(part => part.type === type)?.value).join('-')
  } catch {
    return ''
  }
}

/** Rounded, for the days on which the clocks change. */
export function calendarDaysBetween(from: number, to: number): number {
  const midnight = (time: number) => new Date(time).setHours(0, 0, 0, 0)
  return Math.round((midnight(to) - midnight(from)) / DAY_MS)
}

function formatFor(timeZone: string): Intl.DateTimeFormat {
  const format =
    formats.get(timeZone) ??
    new Intl.DateTimeFormat('en-US', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' })
  formats.set(timeZone, format)
  return format
}
