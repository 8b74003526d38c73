/** Which days an event belongs to, and its position in a day's column. */

import { MINUTE_MS } from '../../../../lib/base/durations'
import { parseEventTime } from '../../../../lib/integrations/calendar/desktopCalendarShape'
import type { CalendarEvent, CalendarSnapshot } from '../../../../types'
import { addDays, dayKey, isWithinReach, MINUTES_OF_DAY, minuteOfDay } from './days'

const USUAL_MINUTES = 60

export interface PlacedEvent {
  event: CalendarEvent
  key: string
  /** Minutes of the day. */
  start: number
  end: number
  lane: number
  /** The number of lanes: its own and the free ones after it. */
  span: number
}

/** Two accounts can have the same event, and Calendar.app gives all occurrences of one the same id. */
export const eventKey = ({ source, accountId, calendarName, id, summary, start }: CalendarEvent): string =>
  [source, accountId ?? calendarName, id || summary, start].join('|')

/** In milliseconds. An event without a valid end takes an hour, or its day. */
function timesOf(event: CalendarEvent): { start: number; end: number } {
  const [start, end] = [parseEventTime(event.start), parseEventTime(event.end)]
  if (end > start) return { start, end }
  const midnight = +addDays(new Date(start), 1)
  return { start, end: event.allDay ? midnight : Math.min(midnight, start + USUAL_MINUTES * MINUTE_MS) }
}

export function phaseOf(event: CalendarEvent, now: Date): 'past' | 'now' | undefined {
  const { start, end } = timesOf(event)
  if (end <= +now) return 'past'
  return start <= +now && !event.allDay ? 'now' : undefined
}

/**
 * Whether the day's events weren't loaded, so that it must not look free: it is too far away, or there were too many
 * events, of which only those nearest to now were read.
 */
export function isUnread(day: Date, now: Date, snapshot: CalendarSnapshot | undefined): boolean {
  const { events = [], total = 0 } = snapshot ?? {}
  if (!isWithinReach(day, now)) return true
  if (total <= events.length) return false
  const starts = events.map(event => timesOf(event).start).filter(start => !Number.isNaN(start))
  const [first, last] = [Math.min(...starts), Math.max(...starts)]
  return +addDays(day, 1) <= first || (first >= +now && +day > last)
}

/** By day key, whole-day events first. An event is listed on every day that it touches. */
export function eventsByDay(
  events: readonly CalendarEvent[],
  days: readonly Date[],
): Map<string, CalendarEvent[]> {
  const timed = events
    .map(event => ({ event, ...timesOf(event) }))
    .sort((a, b) => Number(b.event.allDay) - Number(a.event.allDay))
  return new Map(
    days.map(day => {
      const midnight = +addDays(day, 1)
      return [
        dayKey(day),
        timed.filter(({ start, end }) => start < midnight && end > +day).map(({ event }) => event),
      ]
    }),
  )
}

/** Events that overlap lie side by side, each in the first lane that is free. */
export function layoutDayLanes(
  events: readonly CalendarEvent[],
  day: Date,
): { placed: PlacedEvent[]; lanes: number } {
  const laneEnds: number[] = []
  const inLanes = events
    .filter(event => !event.allDay)
    .map(event => ({ event, key: eventKey(event), ...minutesOn(day, event) }))
    .filter(({ start }) => !Number.isNaN(start))
    .sort((a, b) => a.start - b.start || a.end - b.end)
    .map(item => {
      const free = laneEnds.findIndex(end => end <= item.start)
      const lane = free < 0 ? laneEnds.length : free
      laneEnds[lane] = item.end
      return { ...item, lane }
    })
  const lanes = Math.max(1, laneEnds.length)
  const placed = inLanes.map(item => {
    const inTheWay = inLanes.filter(
      ({ lane, start, end }) => lane > item.lane && start < item.end && end > item.start,
    )
    return { ...item, span: Math.min(lanes, ...inTheWay.map(({ lane }) => lane)) - item.lane }
  })
  return { placed, lanes }
}

function minutesOn(day: Date, event: CalendarEvent): { start: number; end: number } {
  const times = timesOf(event)
  const start = times.start < +day ? 0 : minuteOfDay(new Date(times.start))
  const end = times.end >= +addDays(day, 1) ? MINUTES_OF_DAY : minuteOfDay(new Date(times.end))
  // When the clock repeats an hour, an event can end at an earlier clock time than its start.
  return { start, end: end > start ? end : Math.min(MINUTES_OF_DAY, start + USUAL_MINUTES) }
}
