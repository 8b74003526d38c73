import { afterEach, expect, test, vi } from 'vitest'
import { normalizeDesktopCalendarEvents } from '../../../../lib/integrations/calendar/desktopCalendarShape'
import { dayKey, weeksShown, windowFor } from './days'
import { hourFrom, timesProblem } from './eventForm'
import { eventsByDay, isUnread, layoutDayLanes } from './eventLayout'
import { parseQuickEventText } from './quickAdd'

afterEach(() => vi.unstubAllEnvs())

// The clock says Friday the 9th, 10:20.
test.each([
  ['Team lunch tomorrow at 1 for 90 min', 'Team lunch', '10T13:00', '10T14:30'],
  ['dentist friday', 'Dentist', '16T09:00', '16T10:00'],
  ['call at noon for 2h', 'Call', '09T12:00', '09T14:00'],
  ['tonight', 'New event', '09T19:00', '09T20:00'],
  ['dinner tonight at 8', 'Dinner', '09T20:00', '09T21:00'],
  ['review for 2000 min', 'Review for 2000 min', '09T11:00', '09T12:00'],
  ['run next Monday @ 8', 'Run', '12T08:00', '12T09:00'],
  ['launch - tmrw 12am', 'Launch', '10T00:00', '10T01:00'],
  ['1:1 with Ben 11:30pm', '1:1 with Ben', '09T23:30', '10T00:30'],
  ['room 42 today', 'Room 42', '09T11:00', '09T12:00'],
  ['Dentist on Sunday 25 January at 9am', 'Dentist', '25T09:00', '25T10:00'],
  ['Dentist Jan 12th, 2026 3:30pm', 'Dentist', '12T15:30', '12T16:30'],
  ['3 apples for Ben tomorrow at 10am', '3 apples for Ben', '10T10:00', '10T11:00'],
  ['call 13.1. noon', 'Call', '13T12:00', '13T13:00'],
  ['Sprint 1/2 review tomorrow at 3', 'Sprint 1/2 review', '10T15:00', '10T16:00'],
  ['Dentist tomorrow, 10 January at 9', 'Dentist', '10T09:00', '10T10:00'],
  ['Prepare 3 March launch tomorrow at 2', 'Prepare 3 March launch', '10T14:00', '10T15:00'],
  ['Sprint 1/2 review friday at 3', 'Sprint 1/2 review', '16T15:00', '16T16:00'],
  ['Sprint review monday 1/12 at 3', 'Sprint review', '12T15:00', '12T16:00'],
])('quick add reads "%s"', (text, summary, start, end) => {
  expect(parseQuickEventText(text, new Date('2026-01-09T10:20:30'))).toEqual({
    summary,
    start: `2026-01-${start}`,
    end: `2026-01-${end}`,
  })
})

test('a written date is the next one that comes', () => {
  const now = new Date('2026-12-28T10:20')
  expect(parseQuickEventText('Dentist on 3 January at 9am', now).start).toBe('2027-01-03T09:00')
  expect(parseQuickEventText('Party on 29 February at 9am', now).start).toBe('2028-02-29T09:00')
})

test('a busy month tells which of its days were not read', () => {
  const now = new Date(2026, 11, 28, 12)
  const events = normalizeDesktopCalendarEvents([
    { id: 'a', start: '2026-12-21T09:00' },
    { id: 'b', start: '2026-12-29T09:00' },
  ])
  const unread = (total: number) =>
    weeksShown(now, 'month')
      .flat()
      .filter(day => isUnread(day, now, { ok: true, events, total }))
      .map(dayKey)
  expect(unread(2)).toEqual([])
  expect([unread(275)[0], unread(275).at(-1)]).toEqual(['2026-11-30', '2026-12-20'])
})

test('events that overlap share the width, and the others have all of it', () => {
  const at = (clock?: string) => clock && `2026-01-09T${clock}`
  const times = [['10:30', '11:30'], ['10:00', '11:00'], ['11:00', '12:00'], ['14:00'], ['23:30']]
  const events = normalizeDesktopCalendarEvents([
    ...times.map(([start, end]) => ({ start: at(start), end: at(end) })),
    { start: '2026-01-08T22:00', end: at('01:00') },
    { start: '2026-01-09' },
    { start: 'sometime' },
  ])
  const { placed, lanes } = layoutDayLanes(events, new Date('2026-01-09T00:00'))
  expect(lanes).toBe(2)
  expect(placed.map(({ start, end, lane, span }) => [start, end, lane, span])).toEqual([
    [0, 60, 0, 2],
    [600, 660, 0, 1],
    [630, 690, 1, 1],
    [660, 720, 0, 1],
    [840, 900, 0, 2],
    [1410, 1440, 0, 2],
  ])
})

test.each([
  ['America/Los_Angeles', '2026-03-08', '02:30'],
  ['Europe/Berlin', '2026-03-29', '02:00'],
  ['America/Santiago', '2026-09-06', '00:30'],
  ['Australia/Lord_Howe', '2026-10-04', '02:15'],
])('in %s the Sunday on which the clock jumps is a day like the others', (zone, sunday, skipped) => {
  vi.stubEnv('TZ', zone)
  const noon = new Date(`${sunday}T12:00`)
  const week = weeksShown(noon, 'week').flat()
  const month = weeksShown(noon, 'month').flat()
  expect(new Set(month.map(dayKey)).size).toBe(month.length)
  expect(dayKey(week[6]!)).toBe(sunday)
  expect(windowFor(week, noon)).toEqual({ pastDays: 6, days: 1 })

  const events = normalizeDesktopCalendarEvents([
    { id: 'whole day', start: { date: dayKey(week[5]!) }, end: { date: sunday } },
    { id: 'noon', start: noon.toISOString() },
  ])
  expect([...eventsByDay(events, week).values()].map(day => day.map(({ id }) => id).join())).toEqual([
    ...Array(5).fill(''),
    'whole day',
    'noon',
  ])
  expect(layoutDayLanes(events, week[6]!).placed).toMatchObject([{ start: 720, end: 780 }])
  expect(timesProblem({ start: `${sunday}T${skipped}`, end: `${sunday}T05:00` })).toContain(
    'skipped by the clock',
  )
  expect(timesProblem({ start: `${sunday}T04:00`, end: `${sunday}T05:00` })).toBe('')
})

test('an event can begin in the hour that the clock repeats', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(timesProblem(hourFrom(new Date('2026-10-25T02:00')))).toBe('')
})
