/** Days on the local clock. A day can have 23 or 25 hours, so nothing here adds milliseconds. */

import { calendarDaysBetween } from '../../../../lib/base/text/localDay'
import { isoLocalDateTimeWithOffset } from '../../../../lib/base/text/timeTexts'
import {
  type CalendarWindow,
  WIDEST_WINDOW,
} from '../../../../lib/integrations/calendar/desktopCalendarShape'

export type GridMode = 'week' | 'month'

export const MINUTES_OF_DAY = 1440

/** In the format of a date-time input: 2026-03-01T21:05. Empty if there is no valid time. */
export const localDateTime = (time: Date | number): string =>
  Number.isNaN(+time) ? '' : isoLocalDateTimeWithOffset(new Date(time)).slice(0, 16)

export const dayKey = (time: Date | number): string => localDateTime(time).slice(0, 10)

/** Whether the clock skips this time on its day. */
export const isSkippedTime = (local: string): boolean => localDateTime(new Date(local)) !== local.slice(0, 16)

export const minuteOfDay = (time: Date): number => time.getHours() * 60 + time.getMinutes()

export const atMinute = (day: Date, minute: number): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minute)

/** The start of the day `count` days later. */
export const addDays = (day: Date, count: number): Date => atMinute(day, count * MINUTES_OF_DAY)

export const nextWholeHour = (now: Date): Date => atMinute(now, Math.ceil(minuteOfDay(now) / 60) * 60)

/** The weeks, from Monday, that a grid shows around a day. */
export function weeksShown(focus: Date, mode: GridMode): Date[][] {
  const [year, month] = [focus.getFullYear(), focus.getMonth()]
  const [first, last] =
    mode === 'week' ? [focus, focus] : [new Date(year, month, 1), new Date(year, month + 1, 0)]
  const weeks: Date[][] = []
  for (let monday = addDays(first, -((first.getDay() + 6) % 7)); monday <= last; monday = addDays(monday, 7))
    weeks.push(Array.from({ length: 7 }, (_, index) => addDays(monday, index)))
  return weeks
}

export const turnPage = (focus: Date, mode: GridMode, pages: number): Date =>
  mode === 'week' ? addDays(focus, 7 * pages) : new Date(focus.getFullYear(), focus.getMonth() + pages, 1)

export function windowFor(days: Date[], today: Date): CalendarWindow {
  return {
    pastDays: calendarDaysBetween(+days[0]!, +today),
    days: calendarDaysBetween(+today, +days.at(-1)!) + 1,
  }
}

/** Events of days outside this range aren't loaded. */
export function isWithinReach(day: Date, today: Date): boolean {
  const ahead = calendarDaysBetween(+today, +day)
  return ahead >= -WIDEST_WINDOW.pastDays && ahead < WIDEST_WINDOW.days
}
