/** A time as the person reads it, and as other programs want it written. */
import { localDateFormat } from './localFormat'
import { pluralize } from './pluralize'

/** The time of day, as the person's system writes it. */
export const clockTime = (time: Date | number = new Date()): string =>
  new Date(time).toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit' })

/** In its largest unit, such as "45 min" and "2 days". */
export function lengthOfTime(minutes: number): string {
  if (minutes < 60) return `${minutes} min`
  return minutes < 1440
    ? pluralize(Math.floor(minutes / 60), 'hour')
    : pluralize(Math.floor(minutes / 1440), 'day')
}

const dated = localDateFormat({ day: 'numeric', month: 'short', hour: 'numeric', minute: '2-digit' })

/** A sentence of a program, in which the times are written for programs. */
export const withLocalTimes = (sentence: string): string =>
  sentence.replace(/\b\d{4}-\d\d-\d\dT[\d:.]+(?:Z|[+-]\d\d:\d\d)/g, time => dated(Date.parse(time)) || time)

/** The clock on the person's wall with its distance from UTC, such as 2026-03-01T21:05:03+05:30. */
export function isoLocalDateTimeWithOffset(date: Date): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-')
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')
  const eastOfUtc = -date.getTimezoneOffset()
  const minutes = Math.abs(eastOfUtc)
  return `${day}T${time}${eastOfUtc < 0 ? '-' : '+'}${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`
}

/** For file names, such as 2026-01-05T15-07-09-123Z. */
export const isoFileStamp = (date = new Date()): string => date.toISOString().replace(/[:.]/g, '-')
