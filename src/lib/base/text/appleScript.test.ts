import { afterEach, expect, test, vi } from 'vitest'
import { appleScriptDate } from './appleScript'

afterEach(() => vi.useRealTimers())

const SETTERS: Record<string, (date: Date, value: number) => void> = {
  year: (date, value) => date.setFullYear(value),
  month: (date, value) => date.setMonth(value - 1),
  day: (date, value) => date.setDate(value),
  time: (date, value) => date.setHours(0, 0, value, 0),
}

/** Statement by statement, as a Mac does it: there, too, a day that a month lacks runs on into the next. */
function carriedOut([first, ...statements]: string[]): Date {
  expect(first).toBe('set due to current date')
  const date = new Date()
  for (const statement of statements) {
    const [, part = '', value] = /^set (\w+) of due to (\d+)$/.exec(statement) ?? []
    SETTERS[part]!(date, Number(value))
  }
  return date
}

test.each(['2026-02-28T21:05', '2026-04-30T00:00', '2028-02-29T12:35'])(
  'on the last day of a long month a script still gets to %s',
  text => {
    vi.useFakeTimers({ now: new Date('2026-12-31T23:59:59') })
    expect(carriedOut(appleScriptDate('due', text))).toEqual(new Date(text))
  },
)

test('a text that is no date sets none', () => {
  expect(appleScriptDate('due', 'next blue moon')).toEqual([])
})
