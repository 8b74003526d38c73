import { expect, test } from 'vitest'
import { resolveThinkingStart } from '../chat/model/clock/thinkingClock'
import { formatElapsed, goalElapsedMs, parseRunTimestamp } from './runElapsed'

const now = 1_800_000_000_000
const day = 86_400_000

test.each([
  [-5, '0s'],
  [Number.NaN, '0s'],
  [59_999, '59s'],
  [60_000, '1m 0s'],
  [3_599_999, '59m 59s'],
  [3_600_000, '1h 0m'],
  [90_061_000, '25h 1m'],
])('%d ms read %s', (ms, label) => {
  expect(formatElapsed(ms)).toBe(label)
})

test.each([
  ['seconds', now / 1000, now],
  ['neither seconds nor milliseconds', 999_999_999, undefined],
  ['a clock a little ahead', now + 59_000, now + 59_000],
  ['a clock far ahead', now + 61_000, undefined],
  ['too long ago', now - 8 * day, undefined],
  ['a date', new Date(now).toISOString(), now],
  ['a blank', ' ', undefined],
])('a start time: %s', (_, value, time) => {
  expect(parseRunTimestamp(value, now)).toBe(time)
})

test('a goal counts what its engine has told, and since then by itself', () => {
  expect(goalElapsedMs({ now, timeUsedSeconds: 90 })).toBe(90_000)
  expect(goalElapsedMs({ now, timeUsedSeconds: 90, running: true, runStartedAt: now - 10_000 })).toBe(100_000)
  expect(goalElapsedMs({ now, timeUsedSeconds: 90, running: true })).toBe(90_000)
  expect(goalElapsedMs({ now, running: true, createdAt: now - 5000 })).toBe(5000)
  expect(goalElapsedMs({ now, createdAt: now - 5000 })).toBeUndefined()
})

test('an indicator that is drawn again goes on counting', () => {
  expect(resolveThinkingStart('reply', now - 5000, now)).toBe(now - 5000)
  expect(resolveThinkingStart('reply', now - 2 * day, now + 1)).toBe(now - 5000)
  expect(resolveThinkingStart('other', now + 9, now)).toBe(now)
  expect(resolveThinkingStart(undefined, undefined, now)).toBe(now)
})
