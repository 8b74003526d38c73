/** A source's answer, and how the window shows it. */
import type { CalendarEvent, CalendarSourceStatus } from '../../../types'
import { APPLE_CALENDAR, GOOGLE_CALENDAR } from './desktopCalendarShape'

export interface SourceState {
  connected: boolean
  error?: string
  code?: CalendarSourceStatus['code']
}

export interface SourceRead extends SourceState {
  ok: boolean
  events: CalendarEvent[]
  /** The number of events before the limit was applied. */
  total: number
}

export const ONLY_ON_MAC = 'Apple Calendar is only available on macOS.'

export const failedRead = (error: string, code?: SourceState['code']): SourceRead => ({
  ok: false,
  connected: false,
  events: [],
  total: 0,
  error,
  ...(code && { code }),
})

export const desktopCalendarSources = (
  { google, apple }: Record<'google' | 'apple', SourceState>,
  isMac: boolean,
): CalendarSourceStatus[] => [googleSource(google), appleSource(apple, isMac)]

/** An error doesn't mean disconnected, as one account can fail while the others answer. */
function googleSource({ connected, error, code }: SourceState): CalendarSourceStatus {
  const usual = connected
    ? 'Nuvro can read and create events through Google Calendar.'
    : 'Connect Google Calendar from Integrations.'
  return {
    id: GOOGLE_CALENDAR,
    name: 'Google Calendar',
    connected,
    writable: connected,
    status: connected ? 'connected' : error ? 'error' : 'not_connected',
    detail: error || usual,
    ...(code && { code }),
  }
}

function appleSource({ connected, error }: SourceState, isMac: boolean): CalendarSourceStatus {
  const [status, detail] = connected
    ? ['connected', error || 'Local Calendar.app is readable and writable from this Mac.']
    : isMac
      ? ['available', error || 'Calendar.app is available on this Mac.']
      : ['not_available', ONLY_ON_MAC]
  return {
    id: APPLE_CALENDAR,
    name: 'Apple Calendar',
    connected,
    local: true,
    writable: connected,
    status: error ? 'error' : status,
    detail,
  }
}
