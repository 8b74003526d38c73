import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { ClockState } from '../../../types'
import { nextAlarmAt } from './alarmTime'
import { changeClock } from './changeClock'
import { emptyClock } from './clockState'
import { createDesktopClock } from './desktopClock'

const BROKEN = { ok: false, error: 'Clock could not read or save its data. Try again.' }
const MINUTE = 60_000

function inZone(zone: string) {
  vi.stubEnv('TZ', zone)
  onTestFinished(() => void vi.unstubAllEnvs())
}

/** A clock whose time and timer the test controls. */
function clockAt(start = '2026-06-01T10:00Z') {
  const file = join(temporaryFolder(), 'clock-v1.json')
  const world = {
    now: Date.parse(start),
    rung: [] as string[],
    armed: undefined as undefined | { ms: number; work(): Promise<unknown> },
  }
  const launch = () =>
    createDesktopClock({
      file,
      now: () => world.now,
      notify({ title, body }) {
        expect(readFileSync(file, 'utf8')).toMatch(/"(fired|finished)"/)
        world.rung.push(`${title}: ${body}`)
      },
      after(ms, work) {
        world.armed = { ms, work }
        return () => (world.armed = undefined)
      },
    })
  async function pass(ms: number) {
    const until = world.now + ms
    while (world.armed && world.now + world.armed.ms <= until) {
      world.now += world.armed.ms
      await world.armed.work()
    }
    world.now = until
  }
  const saved = (): ClockState => JSON.parse(readFileSync(file, 'utf8'))
  return { file, world, launch, clock: launch(), pass, saved }
}

test.each([
  ['2026-06-01T13:00', '13:00', undefined, '2026-06-02T13:00-04:00'],
  ['2026-06-01T09:00', ' 1:05PM ', undefined, '2026-06-01T13:05-04:00'],
  ['2026-06-01T09:00', '12 am', undefined, '2026-06-02T00:00-04:00'],
  ['2026-06-01T09:00', '12 pm', '2026-06-03', '2026-06-03T12:00-04:00'],
  // The clocks go forward on the 8th of March and back on the 1st of November.
  ['2026-03-07T23:30', '7:00', undefined, '2026-03-08T07:00-04:00'],
  ['2026-03-07T09:00', '2:30', undefined, '2026-03-09T02:30-04:00'],
  ['2026-10-31T09:00', '1:30', undefined, '2026-11-01T01:30-04:00'],
  ['2026-03-07T09:00', '2:30', '2026-03-08', 'That time does not occur on this date. Pick a different time.'],
  ['2026-06-01T09:00', '9:00', '2026-06-01', 'Choose an alarm time in the future.'],
  ['2026-01-01T09:00', '9:00', '2026-02-30', 'Choose a valid alarm date.'],
  ['2026-01-01T09:00', '9:00', '1 May', 'Choose an alarm date.'],
  ['2026-01-01T09:00', '13 pm', undefined, 'Enter a time like 1:00 PM or 13:00.'],
])('at %s in New York, an alarm for %s (%s): %s', (now, time, date, outcome) => {
  inZone('America/New_York')
  const set = () => nextAlarmAt(time, date, Date.parse(now))
  if (outcome.endsWith('.')) expect(set).toThrow(outcome)
  else expect(set()).toBe(Date.parse(outcome))
})

test('an alarm rings once across a night on which the clocks go back, whatever zone the computer is in by then', async () => {
  inZone('America/New_York')
  const { clock, launch, world, pass, saved, file } = clockAt('2026-11-01T00:30-04:00')
  await clock.request({ op: 'set-alarm', time: '3 am', label: '  Catch   the train ' })
  vi.stubEnv('TZ', 'Europe/Berlin')
  await pass(209 * MINUTE)
  expect(world.rung).toEqual([])
  await pass(MINUTE)
  await launch().request({ op: 'read' })
  expect(world.rung).toEqual(['Catch the train: Your alarm is due.'])
  expect(saved().alarms).toMatchObject([{ status: 'fired', timeZone: 'America/New_York' }])
  expect(world.armed).toBeUndefined()
  expect(statSync(file).mode & 0o777).toBe(0o600)
})

test.each([
  ['noticed just in time', 29_999, 'finished'],
  ['jumped over by the wall clock', 30_000, 'missed'],
  ['slept through', 1, 'missed'],
  ['due while the application was closed', 1, 'missed'],
])('a timer that is %s', async (how, lateMs, status) => {
  const { clock, launch, world, saved } = clockAt()
  await clock.request({ op: 'start-timer', seconds: 60 })
  await clock.request({ op: 'start-timer', seconds: 600, label: 'Later' })
  if (how.includes('slept')) clock.suspend()
  if (how.includes('closed')) clock.close()
  world.now += MINUTE + lateMs
  if (world.armed) await world.armed.work()
  else await (how.includes('slept') ? clock.resume() : launch().request({ op: 'read' }))
  expect(saved().timers.map(timer => timer.status)).toEqual(['running', status])
  expect(world.rung).toEqual(status === 'missed' ? [] : ['Timer: Your timer is finished.'])
  expect(world.armed?.ms).toBe(30_000)
})

test.each([
  ['overdue during a sleep', 25 * 60 * MINUTE, 1],
  ['after the wall clock moved back', -MINUTE, 86_400_000],
  ['on an ordinary day', MINUTE, 86_340_000],
])('a pause %s keeps a time that the next start can read', async (_, passedMs, remainingMs) => {
  const { clock, launch, world, saved } = clockAt()
  await clock.request({ op: 'start-timer', seconds: 86_400 })
  const { id } = saved().timers[0]!
  clock.suspend()
  world.now += passedMs
  await clock.request({ op: 'control-timer', id, action: 'pause' })
  world.now += MINUTE
  expect(await launch().request({ op: 'control-timer', id, action: 'resume' })).toMatchObject({
    state: { timers: [{ deadlineMs: world.now + remainingMs }] },
  })
})

test('the phases of a pomodoro wait for the person', async () => {
  const { clock, world, pass, saved } = clockAt()
  const start = { op: 'start-pomodoro', focusMinutes: 2, breakMinutes: 1 }
  const next = () => clock.request({ op: 'control-pomodoro', action: 'next' })
  await clock.request(start)
  expect(await next()).toMatchObject({ error: 'Finish the current phase first.' })
  await pass(10 * MINUTE)
  expect(await clock.request(start)).toMatchObject({ error: 'Reset the current Pomodoro to start another.' })
  await next()
  await pass(MINUTE)
  await next()
  expect(world.rung).toEqual([
    'Focus time is up: Ready for a break.',
    'Break time is up: Ready for another round.',
  ])
  expect(saved().pomodoro).toMatchObject({ phase: 'focus', round: 2, deadlineMs: world.now + 2 * MINUTE })
})

test('a full list makes room only by dropping what has ended', () => {
  const add = (state: ClockState) =>
    changeClock(state, { op: 'start-timer', seconds: 5 }, 0, () => crypto.randomUUID())
  const full = Array.from({ length: 64 }).reduce(add, emptyClock())
  expect(() => add(full)).toThrow('Remove an active item before adding another.')
  const [first, ...others] = full.timers
  const withEnded = { ...full, timers: [{ ...first!, status: 'missed' }, ...others] } as ClockState
  expect(add(withEnded).timers.slice(1)).toEqual(others)
})

test.each([
  [[], 'Choose a Clock action.'],
  [{ op: 'start-timer', seconds: 1.5 }, 'Enter a whole number from 1 to 86400.'],
  [{ op: 'start-timer', seconds: 1, label: ' '.repeat(81) }, 'Use a name of 80 characters or fewer.'],
  [{ op: 'start-pomodoro', focusMinutes: 25, breakMinutes: 61 }, 'Enter a whole number from 1 to 60.'],
  [{ op: 'remove-alarm', id: 'gone' }, 'This item is no longer in Clock.'],
])('%j is refused', async (request, error) => {
  expect(await clockAt().clock.request(request)).toEqual({ ok: false, error })
})

test.each<[string, (state: ClockState) => unknown]>([
  ['a later version', state => ({ ...state, version: 2 })],
  ['an id twice', state => ({ ...state, alarms: [...state.alarms, ...state.alarms] })],
  ['an unknown zone', state => ({ ...state, alarms: [{ ...state.alarms[0], timeZone: 'Mars/Olympus' }] })],
])('a file with %s is left as it is', async (_, damage) => {
  const { clock, launch, file, saved } = clockAt()
  await clock.request({ op: 'set-alarm', time: '7:00' })
  const damaged = JSON.stringify(damage(saved()))
  writeFileSync(file, damaged)
  expect(await launch().request({ op: 'start-timer', seconds: 5 })).toEqual(BROKEN)
  expect(readFileSync(file, 'utf8')).toBe(damaged)
})

test('what could not be saved rings at the retry, and not before', async () => {
  const { clock, file, world, pass } = clockAt()
  await clock.request({ op: 'start-timer', seconds: 1 })
  rmSync(file)
  mkdirSync(file)
  await pass(1000)
  expect(world).toMatchObject({ rung: [], armed: { ms: 5000 } })
  rmSync(file, { recursive: true })
  await pass(5000)
  expect(world.rung).toHaveLength(1)
})
