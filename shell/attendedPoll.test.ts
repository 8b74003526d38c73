import { expect, onTestFinished, test, vi } from 'vitest'
import { noteAttention, pollWhileAttended } from './attendedPoll'

test('a poll slows down while the person is away, and catches up as soon as they are back', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const look = vi.fn()
  const stop = pollWhileAttended(look, 1000)
  const looksIn = (ms: number, signs = 0) => {
    look.mockClear()
    for (let sign = 0; sign < signs; sign++) noteAttention()
    vi.advanceTimersByTime(ms)
    return look.mock.calls.length
  }

  expect(looksIn(10_000)).toBe(10)
  expect(looksIn(60_000)).toBe(6)
  expect(looksIn(0, 3)).toBe(1)
  expect(looksIn(5000)).toBe(5)
  stop()
  expect(looksIn(60_000, 1)).toBe(0)
})
