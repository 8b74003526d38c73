import { afterEach, expect, test, vi } from 'vitest'
import { failures, json, type Reply, refuse } from '../../../test/fakes/backend/answers'
import { signInOf } from '../../../test/fakes/backend/tokens'
import { eventStore } from '../../../test/fakes/mac/eventStore'
import { calendarAtWork, EVENTS } from '../../../test/support/calendarAtWork'
import type { AppleScriptResult } from '../../lib/base/process/runAppleScript'
import { localDateTime } from '../../renderer/integrations/calendar/model/days'
import type { CalendarSnapshot } from '../../types'

const LIST = `GET ${EVENTS}`
const soon = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString()
const listing = (...summaries: string[]) => ({
  accounts: ['default'],
  events: summaries.map(summary => ({ id: summary, summary, start: soon(2), account_id: 'default' })),
})
const appleRow = (summary: string): AppleScriptResult => ({
  ok: true,
  stdout: ['u1', summary, soon(1), soon(2)].join('\u001f'),
  stderr: '',
})
const titles = ({ events }: CalendarSnapshot) => events.map(({ summary }) => summary)
const statuses = ({ sources }: CalendarSnapshot) => sources?.map(({ status }) => status)

afterEach(() => vi.unstubAllEnvs())

test('a live calendar is saved: for a first paint, a failing backend and the engines, but not for a business or another person', async () => {
  const { tarquen, backend, calendar, guarded, noticed, signIn } = await calendarAtWork()
  expect(await tarquen.getCalendarSnapshot({ cacheOnly: true })).toMatchObject({ ok: false, cached: false })
  backend.next(LIST, listing('Sowing'), listing('Board meeting'), failures.broken, failures.broken)
  const live = await tarquen.getCalendarSnapshot({})
  expect(live).toMatchObject({ ok: true, provider: 'google-calendar', days: 14, pastDays: 0 })
  expect(statuses(live)).toEqual(['connected', 'not_available'])
  expect(noticed).toEqual([live.events])

  const ofBusiness = (more = {}) => tarquen.getCalendarSnapshot({ projectId: 'shop', ...more })
  expect(titles(await ofBusiness())).toEqual(['Board meeting'])
  expect(backend.requests.at(-1)?.headers['x-business-id']).toBe('b1')
  expect(await ofBusiness()).toMatchObject({ ok: false, events: [], error: 'Service unavailable' })
  expect(await ofBusiness({ cacheOnly: true })).toMatchObject({ ok: false, events: [] })

  const saved = { ok: true, stale: true, provider: 'calendar-cache', events: [{ summary: 'Sowing' }] }
  expect(await tarquen.getCalendarSnapshot({})).toMatchObject({ ...saved, error: 'Service unavailable' })
  expect(await tarquen.getCalendarSnapshot({ cacheOnly: true })).toMatchObject({ ...saved, cached: true })
  expect(await guarded(calendar.readFreshCursorCalendarCache)).toMatchObject({
    value: { loaded: true, events: saved.events },
  })

  Object.assign(signIn, { userId: 'ben', authToken: signInOf('ben').token })
  expect(await tarquen.getCalendarSnapshot({ cacheOnly: true })).toMatchObject({ ok: false, events: [] })
})

test('what is saved outlasts an account that fails, and goes when the backend knows no account', async () => {
  const { tarquen, backend } = await calendarAtWork({ hint: true })
  const saved = async () => titles(await tarquen.getCalendarSnapshot({ cacheOnly: true }))
  backend.next(
    LIST,
    failures.broken,
    listing('Sowing'),
    { ...listing(), errors: [{ account_id: 'work' }] },
    { accounts: [], events: [] },
  )
  expect(await tarquen.getCalendarSnapshot({})).toMatchObject({
    ok: false,
    connected: true,
    error: expect.stringContaining('usually recovers'),
  })
  await tarquen.getCalendarSnapshot({})
  expect(await tarquen.getCalendarSnapshot({})).toMatchObject({
    partial: true,
    error: 'Could not load Calendar for work. The day may be incomplete.',
  })
  expect(await saved()).toEqual(['Sowing'])
  expect(await tarquen.getCalendarSnapshot({})).toMatchObject({
    connected: false,
    error: 'Calendar is not connected.',
  })
  expect(await saved()).toEqual([])
})

test('a read during which its account was disconnected shows nothing', async () => {
  const { tarquen, backend, caches, guarded } = await calendarAtWork()
  const disconnectFirst: Reply = async response => {
    await guarded(() => caches.googleCalendarCache.removeAccount('default'))
    json(listing('Sowing'))(response)
  }
  backend.next(LIST, disconnectFirst)
  expect(await tarquen.getCalendarSnapshot({})).toMatchObject({
    events: [],
    error: 'The Google connection changed. Refresh Calendar to try again.',
  })
})

test('the window is clamped, and begins at the midnight of the person', async () => {
  vi.stubEnv('TZ', 'Asia/Kolkata')
  const { tarquen, backend } = await calendarAtWork()
  expect(await tarquen.getCalendarSnapshot({ days: 90, pastDays: 2.7 })).toMatchObject({
    days: 60,
    pastDays: 2,
  })
  expect(Object.fromEntries(backend.requests.at(-1)!.query)).toEqual({
    days: '62',
    time_min: expect.stringMatching(/T00:00:00\+05:30$/),
  })
})

test('a slow Calendar.app holds nothing back: its scan is shared, kept for a while, and stood in for by the last one', async () => {
  const scans: ((result: AppleScriptResult) => void)[] = []
  const { tarquen, backend, clock } = await calendarAtWork({
    runAppleScript: () => new Promise(resolve => scans.push(resolve)),
  })
  const read = (more = {}) => {
    backend.next(LIST, listing('Sowing'))
    return tarquen.getCalendarSnapshot(more)
  }
  expect(await read()).toMatchObject({ applePending: true, events: [{ summary: 'Sowing' }] })
  const waiting = read({ waitForApple: true })
  scans[0]!(appleRow('Gym'))
  expect(await waiting).toMatchObject({ applePending: false, provider: 'multi-calendar', total: 2 })
  expect(titles(await read())).toEqual(['Gym', 'Sowing'])
  expect(scans).toHaveLength(1)

  clock.ahead = 181_000
  const meanwhile = await read()
  expect([titles(meanwhile), statuses(meanwhile)]).toEqual([
    ['Gym', 'Sowing'],
    ['connected', 'error'],
  ])
  scans[1]!({ ok: false, error: 'Not authorized' })
  backend.next(LIST, failures.broken)
  expect(await tarquen.getCalendarSnapshot({})).toMatchObject({ ok: true, stale: true, total: 2 })
  expect(scans).toHaveLength(3)
})

test('a Mac tells each occurrence of a repeating event, and leaves Calendar.app closed', async () => {
  const day = (days: number, hour: number) => {
    const date = new Date()
    date.setDate(date.getDate() + days)
    date.setHours(hour, 0, 0, 0)
    return date
  }
  const gym = (days: number) => ({ id: 'u1', title: 'Gym', start: day(days, 9), end: day(days, 10) })
  const fair = { id: 'u2', title: 'Fair', start: day(2, 0), end: new Date(+day(4, 0) - 1000), isAllDay: true }
  const runAppleScript = vi.fn()
  const { tarquen, signIn } = await calendarAtWork({
    runAppleScript,
    runJavaScript: eventStore([gym(8), gym(1), fair, gym(15)]),
  })
  Object.assign(signIn, { authToken: '', userId: '' })
  const { events } = await tarquen.getCalendarSnapshot({ waitForApple: true })
  expect(events.map(({ id, start, end }) => [id, start, end])).toEqual([
    ['apple-calendar:u1', day(1, 9).toISOString(), day(1, 10).toISOString()],
    ['apple-calendar:u2', localDateTime(day(2, 0)).slice(0, 10), localDateTime(day(4, 0)).slice(0, 10)],
    ['apple-calendar:u1', day(8, 9).toISOString(), day(8, 10).toISOString()],
  ])
  expect(runAppleScript).not.toHaveBeenCalled()
})

test('signed out, Apple’s calendar is read and written; a scan that only ran out of time leaves it connected', async () => {
  const scripts: string[] = []
  const answers = [
    { ok: false as const, error: 'Timed out.' },
    appleRow('3'),
    appleRow('Gym'),
    appleRow('Gym'),
  ]
  const { tarquen, signIn } = await calendarAtWork({
    runAppleScript: async lines => answers[scripts.push(lines.join('\n')) - 1]!,
  })
  Object.assign(signIn, { authToken: '', userId: '' })
  expect((await tarquen.getCalendarSnapshot({})).sources).toMatchObject([
    { status: 'error', code: 'signed_out', detail: 'Sign in to Nuvro before checking Google Calendar.' },
    { connected: true, detail: 'Apple Calendar is reachable, but event expansion timed out.' },
  ])
  const summary = 'Gym" & (do shell script "ls")\n--'
  expect(
    await tarquen.createCalendarEvent({ provider: 'apple-calendar', summary, start: soon(1), end: soon(2) }),
  ).toMatchObject({
    ok: true,
    event: { id: 'apple-calendar:u1' },
    snapshot: { events: [{ summary: 'Gym' }] },
  })
  expect(scripts[2]).toContain(String.raw`summary:"Gym\" & (do shell script \"ls\") --",`)
})

test('an event is created, answered and cancelled at the backend', async () => {
  const { tarquen, backend, writes } = await calendarAtWork()
  const wanted = { title: 'Pot\non', start: soon(1), end: soon(2), attendees: ['ben@example.com'] }
  const { event, snapshot } = await tarquen.createCalendarEvent(wanted)
  expect(snapshot?.events).toContainEqual({ ...event, summary: 'Pot on', accountId: 'default' })
  expect(writes()[0]?.body).not.toHaveProperty('attendees')

  expect(await tarquen.respondCalendarEvent({ id: 'seedswap' })).toMatchObject({ responseStatus: 'declined' })
  backend.next(`GET ${EVENTS}/big`, {
    attendees: [{}, ...Array(25).fill({ email: 'a@b', responseStatus: 'odd' })],
  })
  expect(await tarquen.getCalendarEventDetail({ id: 'big' })).toMatchObject({
    attendees: Array(20).fill({ email: 'a@b', responseStatus: '' }),
    attendeeTotal: 25,
  })

  const series = { id: 'morninground_20260105T150000Z', action: 'cancel', scope: 'series' } as const
  expect(await tarquen.changeCalendarEvent(series)).toEqual({ ok: true, scope: 'series' })
  expect(writes().at(-1)?.route).toBe(`DELETE ${EVENTS}/morninground`)
  backend.next(`DELETE ${EVENTS}/morninground`, refuse(405, 'Method not allowed'))
  expect(await tarquen.changeCalendarEvent(series)).toMatchObject({ ok: false, unsupported: true })
})

test('what is wrong is refused before the backend hears of it', async () => {
  const { tarquen, writes } = await calendarAtWork()
  const change = (fields: object) => tarquen.changeCalendarEvent({ id: 'abc', action: 'cancel', ...fields })
  const create = (fields: object) =>
    tarquen.createCalendarEvent({ summary: 'A', start: soon(1), end: soon(2), ...fields })
  const refusals = [
    [change({ id: 'a/b' }), 'A valid event id'],
    [change({ id: '..' }), 'A valid event id'],
    [change({ id: '.._20260105', scope: 'series' }), 'A valid event id'],
    [change({ action: 'delete' }), 'Unknown event action'],
    [change({ scope: 'all' }), 'Unknown repeat scope'],
    [change({ scope: 'series' }), 'does not repeat'],
    [change({ id: 'abc_20260105', scope: 'series', action: 'reschedule' }), 'Moving a whole series'],
    [change({ action: 'reschedule', summary: 'A', start: soon(2), end: soon(1) }), 'Choose a valid title'],
    [create({ summary: ' ' }), 'title is required'],
    [create({ end: 'later' }), 'valid dates'],
    [create({ end: soon(0) }), 'after start time'],
    [create({ provider: 'paper' }), 'Unsupported calendar provider: paper.'],
    [create({ provider: 'apple-calendar' }), 'only available on macOS'],
    [tarquen.respondCalendarEvent({ id: 'abc', responseStatus: 'needsAction' as never }), 'must be accepted'],
    [tarquen.respondCalendarEvent({ id: 'abc', provider: 'apple-calendar' }), 'only available for Google'],
  ] as const
  for (const [answer, words] of refusals) expect((await answer).error).toContain(words)
  expect(writes()).toEqual([])
})
