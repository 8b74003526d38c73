import { expect, test } from 'vitest'
import { emptyClock } from '../../../lib/apps/clock/clockState'
import type { ClockResult } from '../../../types'
import { createClockScreen } from './clockScreen'
import { alarmDate, countdownText } from './clockTexts'

test('a quiet read neither blocks an action nor paints over it, and a second press sends nothing', async () => {
  const answers: ((result: ClockResult) => void)[] = []
  const { state, run, refresh } = createClockScreen(() => new Promise(answer => answers.push(answer)))
  const [before, after] = [emptyClock(), emptyClock()]
  const press = () => run({ op: 'start-timer', seconds: 5 }, () => 'Started.')
  const all = Promise.all([refresh(), press(), press()])
  answers[1]!({ ok: true, state: after })
  answers[0]!({ ok: true, state: before })
  expect(await all).toEqual([undefined, true, false])
  expect(state.getState().clock).toBe(after)
  expect(state.getState()).toMatchObject({ isBusy: false, notice: 'Started.' })
})

test('times are rounded up, and an alarm stays in the zone in which it was set', () => {
  expect([0, 61_001, 3_909_000].map(countdownText)).toEqual(['0:00', '1:02', '1:05:09'])
  const alarm = {
    id: '1',
    label: '',
    status: 'scheduled',
    deadlineMs: Date.parse('2026-06-14T20:00Z'),
  } as const
  expect(alarmDate({ ...alarm, timeZone: 'Asia/Tokyo' })).toContain('15')
})
