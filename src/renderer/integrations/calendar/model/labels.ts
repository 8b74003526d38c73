/** Times and states in words, in the person's locale. */
import { localFormat } from '../../../../lib/base/text/localFormat'
import {
  APPLE_CALENDAR,
  parseEventTime,
  UNTITLED_EVENT,
} from '../../../../lib/integrations/calendar/desktopCalendarShape'
import type { CalendarEvent, CalendarSnapshot } from '../../../../types'

type Timed = Pick<CalendarEvent, 'start' | 'end'>

export const clockLabel = localFormat({ hour: 'numeric', minute: '2-digit' })
export const hourLabel = localFormat({ hour: 'numeric' })
export const weekdayLabel = localFormat({ weekday: 'short' })
export const dayLabel = localFormat({ weekday: 'short', month: 'short', day: 'numeric' })

export const titleOf = ({ summary }: CalendarEvent): string => summary || UNTITLED_EVENT

export const startLabel = ({ start }: Timed): string => clockLabel(parseEventTime(start))

const clockRange = (event: Timed) =>
  [startLabel(event), clockLabel(parseEventTime(event.end))].filter(Boolean).join(' – ')

export const eventTimeLabel = (event: CalendarEvent): string => (event.allDay ? 'All day' : clockRange(event))

export const eventDayLabel = ({ start }: Timed): string => dayLabel(parseEventTime(start))

export const formatEventTimeRange = (event: Timed): string =>
  eventDayLabel(event) && `${eventDayLabel(event)} · ${clockRange(event)}`

/** Such as "March 2026", or "Mar – Apr 2026" for a week that lies in both. */
export function monthsLabel(first: Date, last: Date): string {
  const month = first.getMonth() === last.getMonth() ? 'long' : 'short'
  return new Intl.DateTimeFormat(undefined, { month, year: 'numeric' }).formatRange(first, last)
}

export function calendarSyncStatusLine({ ok, sources = [], partial, stale }: CalendarSnapshot): string {
  const names = sources.flatMap(({ connected, name }) => (connected ? [name] : [])).join(' + ')
  const isAppleMissing = sources.some(({ id, status }) => id === APPLE_CALENDAR && status === 'error')
  if (partial || isAppleMissing || (names && !ok)) return 'Calendar incomplete'
  if (names) return stale ? `${names} · showing recent events` : `${names} synced`
  return stale ? 'Showing your recent calendar' : 'Calendar not connected'
}
