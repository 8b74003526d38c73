import { expect, onTestFinished, test, vi } from 'vitest'
import { healthLine, logText, sessionLines } from '../../../../test/fakes/nuvro/sessionLines'
import { parseSessionLog } from './records'
import { sessionState } from './replay'
import { weekTotals } from './snapshot'

const MINUTE = 60_000
const T0 = Date.parse('2026-06-01T10:00')
const { start, line } = sessionLines(T0)
const [done, partial] = [{ status: 'done' }, { status: 'partial' }]
const replay = (lines: object[], now: number) => sessionState(parseSessionLog(logText(lines)), now)

test.each([
  ['runs out', [], 25, 'done at 25, inferred'],
  ['is stopped', [line('end', 5, partial)], 60, 'partial at 5'],
  ['is called done too early', [line('end', 5, done)], 60, 'done at 25, inferred'],
  ['is stopped too late', [line('end', 26, partial)], 60, 'done at 25, inferred'],
  ['was paused, told out of order', [line('resume', 20), line('pause', 5), line('pause', 6)], 39, '1 left'],
  ['is paused for exactly 30 minutes', [line('pause', 5)], 35, '20 left'],
  ['is resumed too late', [line('pause', 5), line('resume', 35.001)], 36, 'partial at 5, inferred'],
  [
    'gets a real end after an inferred one',
    [line('end', 25, { ...done, inferred: true }), line('end', 27, done), line('end', 28, done)],
    60,
    'done at 27',
  ],
  [
    'sees another start meanwhile',
    [sessionLines(T0 + MINUTE).start, start, line('end', 2, partial)],
    3,
    'partial at 2',
  ],
])('a session that %s', (_, lines, minute, outcome) => {
  const { sessions, current } = replay([start, ...lines], T0 + minute * MINUTE)
  const endings = sessions.map(({ end }) =>
    end
      ? `${end.record.status} at ${(end.at - T0) / MINUTE}${end.record.inferred ? ', inferred' : ''}`
      : `${current!.remainingMs / MINUTE} left`,
  )
  expect(endings).toEqual([outcome])
})

test('lines that are of no use are passed over', () => {
  const useless = [
    { ...start, planned_min: 45 },
    { ...start, planned_min: '25' },
    { ...start, source: 'web' },
    { ...start, id: 'one' },
    { ...start, at: 'soon' },
    line('end', 1, { ...partial, note: 'a\nb' }),
    healthLine(T0, '2026-02-30', {}),
    healthLine(T0, '2026-06-01', { steps: -1 }),
  ]
  expect(parseSessionLog(`${logText([...useless, start]).replaceAll('\n', '\r\n')}{"v":1,"ty`)).toEqual([
    start,
  ])
})

test('the week around a change of the clocks counts each session on the day it ended', () => {
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  const now = Date.parse('2026-03-10T00:30')
  const lines = [
    sessionLines(Date.parse('2026-03-07T23:50'), 'meditate', 20).start,
    sessionLines(Date.parse('2026-03-09T00:00'), 'focus', 50).start,
    healthLine(now, '2026-03-09', { steps: 2 }),
    healthLine(now - 1, '2026-03-09', { steps: 1 }),
  ]
  expect(weekTotals(replay(lines, now))).toMatchObject([
    ...['04', '05', '06', '07'].map(day => ({ date: `2026-03-${day}`, minutes: 0 })),
    { date: '2026-03-08', meditate: 1, minutes: 20 },
    { date: '2026-03-09', focus: 1, minutes: 50, health: { steps: 2 } },
    { date: '2026-03-10', minutes: 0 },
  ])
})
