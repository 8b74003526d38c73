import { type Fields, trimmedTextOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'
import { GOOGLE_CALENDAR, systemTimeZone } from './desktopCalendarShape'

export interface NewEvent {
  summary: string
  start: string
  end: string
  account_id?: string
  timezone: string
  location: string
  description: string
}

/** Takes only these fields of a window's or an engine's request, so nobody gets invited. Throws what is wrong. */
export function checkNewEvent(request: Fields): { provider: string; event: NewEvent } {
  const summary = cleanCalendarField(request.summary || request.title, 180)
  const [start, end] = [cleanCalendarField(request.start, 80), cleanCalendarField(request.end, 80)]
  const length = Date.parse(end) - Date.parse(start)
  if (!summary) throw new Error('Event title is required.')
  if (Number.isNaN(length)) throw new Error('Start and end must be valid dates.')
  if (length <= 0) throw new Error('End time must be after start time.')
  const account_id = trimmedTextOf(request.accountId)
  return {
    provider: cleanCalendarField(request.provider, 80) || GOOGLE_CALENDAR,
    event: {
      summary,
      start,
      end,
      ...(account_id && { account_id }),
      timezone: cleanCalendarField(request.timezone, 80) || systemTimeZone() || 'UTC',
      location: cleanCalendarField(request.location, 220),
      description: cleanCalendarField(request.description, 1000),
    },
  }
}

const cleanCalendarField = (value: unknown, longest: number) => lineStart(String(value ?? ''), longest)
