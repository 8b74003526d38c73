/** The backend's answers about the person's Google calendars. */
import { listOf, recordOf, textOf } from '../../base/json/fields'

const MOST_ACCOUNTS = 100
const EVENTS_FOR_ENGINES = 4
const ACCOUNT_FIELDS = ['account_id', 'accountId', 'account_email', 'accountEmail']

/** An account whose events are missing from the answer. */
export interface CalendarError {
  account_id: string
  code: string
  message: string
}

/** An event as an engine's prompt shows it. */
export interface BriefEvent {
  start: string
  end: string
  summary: string
  location: string
}

export function normalizeGoogleCalendarCoverage(answer: unknown, events: readonly unknown[] = []) {
  const data = recordOf(answer)
  const accounts = listOf(data.accounts)
    .filter(account => typeof account === 'string')
    .slice(0, MOST_ACCOUNTS)
  const errors = listOf(data.errors).slice(0, MOST_ACCOUNTS).map(calendarErrorOf)
  // An older backend supports only one account, and doesn't name it.
  const legacy =
    Object.keys(data).length === 2 &&
    Array.isArray(data.events) &&
    typeof data.count === 'number' &&
    !events.some(event => ACCOUNT_FIELDS.some(field => recordOf(event)[field]))
  return { accounts, errors, legacy, connected: legacy || accounts.length > 0 }
}

export const normalizeCursorCalendarEvents = (events: unknown): BriefEvent[] =>
  listOf(events)
    .slice(0, EVENTS_FOR_ENGINES)
    .map(recordOf)
    .map(({ start, startTime, end, endTime, summary, title, location }) => ({
      start: textOf(start || startTime),
      end: textOf(end || endTime),
      summary: textOf(summary || title) || 'Untitled event',
      location: textOf(location),
    }))

function calendarErrorOf(error: unknown): CalendarError {
  const { account_id, code, message } = recordOf(error)
  return {
    account_id: (textOf(account_id) || 'unknown').slice(0, 254),
    code: (textOf(code) || 'error').slice(0, 100),
    message: textOf(message).slice(0, 300),
  }
}
