import { runInNewContext } from 'node:vm'
import type { RunJavaScript } from '../../../src/lib/base/process/runAppleScript'

interface StoredEvent {
  id: string
  title: string
  start: Date
  end: Date
  isAllDay?: boolean
}

const wrapped = (value?: string) => ({ js: value })
const moment = (date: Date) => ({ timeIntervalSince1970: +date / 1000 })

/** A Mac's store of events for scripts, with a person who allows it when asked. Missing fields are nil, as in the real one. */
export function eventStore(events: StoredEvent[]): RunJavaScript {
  let access = 0
  const found = events.map(({ id, title, start, end, isAllDay = false }) => ({
    calendarItemExternalIdentifier: wrapped(id),
    title: wrapped(title),
    startDate: moment(start),
    endDate: moment(end),
    location: wrapped(),
    notes: wrapped(),
    isAllDay,
    calendar: { title: wrapped('Home') },
  }))
  const store = {
    respondsToSelector: () => true,
    requestFullAccessToEventsWithCompletion() {
      access = 3
    },
    predicateForEventsWithStartDateEndDateCalendars: (from: number, to: number) => [from, to],
    // Includes events that cross the edges.
    eventsMatchingPredicate: ([from, to]: number[]) => ({
      js: found.filter(
        ({ startDate, endDate }) =>
          endDate.timeIntervalSince1970 > from! && startDate.timeIntervalSince1970 < to!,
      ),
    }),
  }
  const $ = {
    EKEventStore: { authorizationStatusForEntityType: () => access, alloc: { init: store } },
    NSDate: { dateWithTimeIntervalSince1970: (seconds: number) => seconds },
  }
  return async (script, values) => ({
    ok: true,
    stdout: runInNewContext(`${script}\nrun(values)`, { $, ObjC: { import() {} }, values }),
    stderr: '',
  })
}
