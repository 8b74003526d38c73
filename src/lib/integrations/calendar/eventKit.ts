/**
 * The Mac's own store of events, which quickly lists each occurrence of a repeating one, without Calendar.app. It needs
 * a permission, for which macOS may not ask, depending on the application that started us.
 */
import type { RunJavaScript } from '../../base/process/runAppleScript'
import { APPLE_CALENDAR_FIELD_DELIMITER, APPLE_CALENDAR_ROW_DELIMITER } from './appleScripts'
import type { CalendarWindow } from './desktopCalendarShape'

/** The time for the person to answer macOS's question, which appears only once. */
const QUESTION_MS = 30_000
const READ_MS = 9000

/** The rows have the same fields as those from Calendar.app's scripts. */
const LIST_EVENTS = `
ObjC.import('EventKit')
const EVENTS = 0
const [UNASKED, ALLOWED] = [0, 3]
const access = () => Number($.EKEventStore.authorizationStatusForEntityType(EVENTS))

// The callback would run on a thread where scripts can't, so this polls the status instead.
function askPerson() {
  const store = $.EKEventStore.alloc.init
  if (store.respondsToSelector('requestFullAccessToEventsWithCompletion:'))
    store.requestFullAccessToEventsWithCompletion(null)
  else store.requestAccessToEntityTypeCompletion(EVENTS, null)
  for (let waited = 0; access() === UNASKED && waited < ${QUESTION_MS}; waited += 200)
    $.NSThread.sleepForTimeInterval(0.2)
}

const dateOf = (moment, later = 0) => new Date(moment.timeIntervalSince1970 * 1000 + later)
const dayOf = date =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(part => String(part).padStart(2, '0')).join('-')
// An all-day event ends with the last second of its last day.
const timesOf = ({ startDate, endDate }, isAllDay) =>
  isAllDay
    ? [dayOf(dateOf(startDate)), dayOf(dateOf(endDate, 1000))]
    : [startDate, endDate].map(moment => dateOf(moment).toISOString())

function rowOf(event) {
  const isAllDay = Boolean(event.isAllDay)
  return [
    event.calendarItemExternalIdentifier.js,
    event.title.js,
    ...timesOf(event, isAllDay),
    event.location.js,
    event.notes.js,
    isAllDay,
    event.calendar.title.js,
  ]
}

function run([from, to, field, row]) {
  if (access() === UNASKED) askPerson()
  if (access() !== ALLOWED) throw new Error('The calendars may not be read.')
  const store = $.EKEventStore.alloc.init
  const [start, end] = [from, to].map(time => $.NSDate.dateWithTimeIntervalSince1970(time / 1000))
  const wanted = store.predicateForEventsWithStartDateEndDateCalendars(start, end, null)
  const isWanted = ({ startDate }) => dateOf(startDate) >= from && dateOf(startDate) <= to
  const clean = value => String(value == null ? '' : value).split(field).join(' ').split(row).join(' ')
  const events = store.eventsMatchingPredicate(wanted).js || []
  return events.filter(isWanted).map(event => rowOf(event).map(clean).join(field)).join(row)
}`

/** Returns rows for `parseAppleCalendarRows`. */
export function readEventStore(run: RunJavaScript, { days, pastDays }: CalendarWindow, now: number) {
  const [from, to] = [new Date(now), new Date(now)]
  from.setDate(from.getDate() - pastDays)
  if (pastDays > 0) from.setHours(0, 0, 0, 0)
  to.setDate(to.getDate() + days)
  const values = [`${+from}`, `${+to}`, APPLE_CALENDAR_FIELD_DELIMITER, APPLE_CALENDAR_ROW_DELIMITER]
  return run(LIST_EVENTS, values, QUESTION_MS + READ_MS)
}
