/** The scripts for Calendar.app, and the reader of their output: rows of fields, with times on the local clock. */
import type { CalendarEvent } from '../../../types'
import { appleScriptDate, escapeAppleScriptString } from '../../base/text/appleScript'
import {
  APPLE_CALENDAR,
  type CalendarWindow,
  mergeDesktopCalendarEvents,
  UNTITLED_EVENT,
} from './desktopCalendarShape'
import type { NewEvent } from './newEvent'

export const APPLE_CALENDAR_FIELD_DELIMITER = '\u001f'
export const APPLE_CALENDAR_ROW_DELIMITER = '\u001e'

export const PROBE_SCRIPT = ['tell application "Calendar" to return count of calendars']

const PREAMBLE = `
property fieldDelimiter : character id 31
property rowDelimiter : character id 30
on joinTexts(pieces, separator)
  set AppleScript's text item delimiters to separator
  return pieces as text
end joinTexts
on cleanField(fieldValue)
  if fieldValue is missing value then return ""
  set fieldText to fieldValue as text
  set AppleScript's text item delimiters to {fieldDelimiter, rowDelimiter}
  return joinTexts(text items of fieldText, " ")
end cleanField
on twoDigits(amount)
  return text -2 thru -1 of ("0" & (amount as integer))
end twoDigits
on isoDate(moment)
  set dayText to joinTexts({year of moment, twoDigits(month of moment), twoDigits(day of moment)}, "-")
  set clock to time of moment
  return dayText & "T" & joinTexts({twoDigits(clock div 3600), twoDigits(clock mod 3600 div 60), twoDigits(clock mod 60)}, ":")
end isoDate`

const EVENT_FIELDS = [
  'uid of anEvent',
  'summary of anEvent',
  'my isoDate(start date of anEvent)',
  'my isoDate(end date of anEvent)',
  'location of anEvent',
  'description of anEvent',
]

/** An unreadable field stays empty, without losing the others. */
const collectFields = (sources: string[]) =>
  sources.reduce(
    (script, source) => `${script}
      try
        set end of rowFields to my cleanField(${source})
      on error
        set end of rowFields to ""
      end try`,
    'set rowFields to {}',
  )

const withPreamble = (script: string): string[] =>
  `${PREAMBLE}${script}`
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)

export const scanScript = ({ days, pastDays }: CalendarWindow): string[] =>
  withPreamble(`
    set windowStart to (current date) - (${pastDays} * days)
    ${pastDays > 0 ? 'set time of windowStart to 0' : ''}
    set windowEnd to (current date) + (${days} * days)
    set eventRows to {}
    tell application "Calendar"
      repeat with aCalendar in (get calendars)
        set foundEvents to {}
        try
          set foundEvents to every event of aCalendar whose start date >= windowStart and start date <= windowEnd
        end try
        repeat with anEvent in foundEvents
          ${collectFields([...EVENT_FIELDS, 'allday event of anEvent', 'name of aCalendar'])}
          set end of eventRows to my joinTexts(rowFields, my fieldDelimiter)
        end repeat
      end repeat
    end tell
    return joinTexts(eventRows, rowDelimiter)`)

/** Uses the first calendar that accepts the event. */
export function createScript({ summary, start, end, location, description }: NewEvent): string[] {
  const quoted = (text: string) => `"${escapeAppleScriptString(text)}"`
  return withPreamble(`
    ${appleScriptDate('eventStart', start).join('\n')}
    ${appleScriptDate('eventEnd', end).join('\n')}
    set lastError to "No writable Calendar.app calendar was available."
    tell application "Calendar"
      repeat with aCalendar in (get calendars)
        try
          set anEvent to make new event at end of events of aCalendar with properties {summary:${quoted(summary)}, start date:eventStart, end date:eventEnd, location:${quoted(location)}, description:${quoted(description)}}
          ${collectFields([...EVENT_FIELDS, 'name of aCalendar'])}
          return my joinTexts(rowFields, my fieldDelimiter)
        on error refusal
          set lastError to refusal
        end try
      end repeat
    end tell
    error lastError`)
}

export function parseAppleCalendarRows(stdout: string, max?: number): CalendarEvent[] {
  const rows = stdout.split(APPLE_CALENDAR_ROW_DELIMITER).map(row => row.trim())
  const events = rows.filter(Boolean).map((row, index): CalendarEvent => {
    const { uid, rest, ...event } = fieldsOf(row)
    const [allDay = '', calendarName = ''] = rest
    return {
      ...event,
      id: `${APPLE_CALENDAR}:${uid || `${event.start}:${event.summary}:${index}`}`,
      summary: event.summary || UNTITLED_EVENT,
      calendarName,
      allDay: allDay.toLowerCase() === 'true',
    }
  })
  // The rows are grouped by calendar.
  return mergeDesktopCalendarEvents([events], max)
}

export function parseCreatedEvent(stdout: string, sent: NewEvent): CalendarEvent {
  const { uid, rest, ...event } = fieldsOf(stdout)
  const [summary, start, end] = [
    event.summary || sent.summary,
    event.start || sent.start,
    event.end || sent.end,
  ]
  const id = `${APPLE_CALENDAR}:${uid || `${start}:${summary}`}`
  return { ...event, id, summary, start, end, calendarName: rest[0] ?? '', allDay: false }
}

function fieldsOf(row: string) {
  const [uid = '', summary = '', start = '', end = '', location = '', description = '', ...rest] = row.split(
    APPLE_CALENDAR_FIELD_DELIMITER,
  )
  return { uid, summary, start, end, location, description, source: APPLE_CALENDAR, rest }
}
