/** Gives events of all sources the same shape, in the order of their start. Pure, so pages can use it too. */
import type { CalendarEvent, CalendarProvider } from '../../../types'
import { type Fields, firstText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isHttpUrl } from '../../base/text/webAddress'

export const GOOGLE_CALENDAR: CalendarProvider = 'google-calendar'
export const APPLE_CALENDAR: CalendarProvider = 'apple-calendar'
export const LONGEST_TITLE = 180
export const UNTITLED_EVENT = 'Untitled event'
export const DESKTOP_CALENDAR_CONTEXT_MAX_EVENTS = 80

const MOST_ROWS = 1000
const MOST_GUESTS = 12
const PLAIN_DATE = /^\d{4}-\d{2}-\d{2}$/

/** The days around today that are read. */
export interface CalendarWindow {
  days: number
  pastDays: number
}

export const WIDEST_WINDOW: CalendarWindow = { days: 60, pastDays: 45 }

export const isWideWindow = (totalWindowDays: number): boolean => totalWindowDays > 21

export const desktopCalendarEventCap = (totalWindowDays: number): number =>
  DESKTOP_CALENDAR_CONTEXT_MAX_EVENTS * (isWideWindow(totalWindowDays) ? 2 : 1)

export const systemTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone ?? ''

/** A plain date begins at local midnight: read as UTC, it would be the day before in half of the world. */
export const parseEventTime = (time: string): number =>
  Date.parse(PLAIN_DATE.test(time) ? `${time}T00:00` : time)

export function normalizeDesktopCalendarEvents(
  events: unknown,
  max = DESKTOP_CALENDAR_CONTEXT_MAX_EVENTS,
  source = GOOGLE_CALENDAR,
): CalendarEvent[] {
  const rows = listOf(events).slice(0, MOST_ROWS)
  return mergeDesktopCalendarEvents([rows.map(row => eventOf(recordOf(row), source))], max)
}

/** An event that both sources know is listed twice. */
export function mergeDesktopCalendarEvents(
  lists: readonly CalendarEvent[][],
  max = DESKTOP_CALENDAR_CONTEXT_MAX_EVENTS,
): CalendarEvent[] {
  const events = lists.flat().sort((a, b) => desktopCalendarSortValue(a) - desktopCalendarSortValue(b))
  return capDesktopCalendarEventsNearNow(events, max)
}

/** Keeps coming events first, then the latest past ones, so that a long past never pushes out today. */
function capDesktopCalendarEventsNearNow(sorted: CalendarEvent[], max: number): CalendarEvent[] {
  const now = Date.now()
  const past = sorted.filter(event => desktopCalendarSortValue(event) < now).length
  const first = Math.max(0, Math.min(past, sorted.length - max))
  return sorted.slice(first, first + max)
}

function desktopCalendarSortValue({ start }: CalendarEvent): number {
  const time = parseEventTime(start)
  return Number.isNaN(time) ? Number.MAX_SAFE_INTEGER : time
}

const calendarEventTimeValue = (value: unknown): string =>
  textOf(value) || firstText(recordOf(value), ['dateTime', 'date', 'start'])

function eventOf(row: Fields, source: CalendarProvider): CalendarEvent {
  const text = (longest: number, ...names: string[]) => firstText(row, names).slice(0, longest)
  const start = calendarEventTimeValue(row.start || row.start_time || row.startTime)
  const link = firstText(row, ['htmlLink', 'html_link', 'link'])
  const accountId = text(254, 'account_id', 'accountId')
  const accountEmail = text(254, 'account_email', 'accountEmail')
  const guests = listOf(row.attendees)
    .map(guest => guestAddress(guest).slice(0, 120))
    .filter(Boolean)
  return {
    id: String(row.id ?? ''),
    summary: text(LONGEST_TITLE, 'summary', 'title') || UNTITLED_EVENT,
    start,
    end: calendarEventTimeValue(row.end || row.end_time || row.endTime),
    location: text(220, 'location'),
    description: text(500, 'description'),
    htmlLink: isHttpUrl(link) ? link : '',
    source: text(80, 'source') || source,
    calendarName: text(120, 'calendarName'),
    ...(accountId && { accountId }),
    ...(accountEmail && { accountEmail }),
    status: text(60, 'status'),
    allDay: Boolean(row.allDay || row.all_day) || PLAIN_DATE.test(start),
    ...(guests.length > 0 && {
      attendees: guests.slice(0, MOST_GUESTS),
      // Saved events contain only the first guests, but the full number.
      attendeeCount: Math.max(guests.length, numberOf(row.attendeeCount) ?? 0),
    }),
  }
}

/** A guest is an address, or a record with one. */
export const guestAddress = (guest: unknown): string =>
  (textOf(guest) || textOf(recordOf(guest).email)).trim()
