import { expect, test } from 'vitest'
import { parseAppleCalendarRows } from './appleScripts'
import { normalizeDesktopCalendarEvents } from './desktopCalendarShape'

test('an event gets one shape, and keeps the number of its guests when it is shaped again', () => {
  const attendees = Array.from({ length: 30 }, (_, n) => ({ email: ` guest${n}@example.com ` }))
  const once = normalizeDesktopCalendarEvents([
    { start: 'soon', title: 'Sometime', link: 'https://calendar.example/1', account_id: 'work' },
    { start: { date: '2026-01-05' }, htmlLink: 'javascript:alert(1)', attendees },
  ])
  expect(once).toMatchObject([
    { summary: 'Untitled event', allDay: true, htmlLink: '', attendeeCount: 30, attendees: { length: 12 } },
    { summary: 'Sometime', allDay: false, htmlLink: 'https://calendar.example/1', accountId: 'work' },
  ])
  expect(normalizeDesktopCalendarEvents(once)).toEqual(once)
})

test.each([
  [100, '100', '179'],
  [250, '220', '299'],
  [300, '220', '299'],
])('of 300 events with %i past, those nearest to now are kept', (past, first, last) => {
  const hour = (n: number) => new Date(Date.now() + (n - past + 0.5) * 3_600_000).toISOString()
  const kept = normalizeDesktopCalendarEvents(
    Array.from({ length: 300 }, (_, id) => ({ id, start: hour(id) })).reverse(),
  )
  expect([kept.length, kept[0]?.id, kept.at(-1)?.id]).toEqual([80, first, last])
})

test('the rows of Calendar.app come out in the order of their start', () => {
  const rows = [
    ['u1', 'Standup', '2026-01-06T00:00:00', '2026-01-06T23:59:59', '', '', 'TRUE', 'Work'],
    [' '],
    ['', 'Gym', '2026-01-05T09:00:00'],
  ]
  expect(parseAppleCalendarRows(rows.map(row => row.join('\u001f')).join('\u001e'))).toMatchObject([
    { id: 'apple-calendar:2026-01-05T09:00:00:Gym:1', end: '', allDay: false },
    { id: 'apple-calendar:u1', allDay: true, calendarName: 'Work' },
  ])
})
