import { afterEach, expect, test, vi } from 'vitest'
import { localDateFormat, localFormat } from './localFormat'

afterEach(() => vi.unstubAllEnvs())

test('a format that was made before a flight tells the hour and day of the place where the person is now', () => {
  const [day, hour] = [localFormat({ day: 'numeric' }), localFormat({ hour: 'numeric', hourCycle: 'h23' })]
  const landing = new Date('2026-12-27T20:00:00Z')
  const daysAndHours = ['Europe/Berlin', 'Asia/Tokyo', 'America/New_York'].map(zone => {
    vi.stubEnv('TZ', zone)
    return [day(landing), hour(landing)].map(parseFloat)
  })
  expect(daysAndHours).toEqual([
    [27, 21],
    [28, 5],
    [27, 15],
  ])
  expect(hour(Number.NaN)).toBe('')
})

test('a date of another year names it', () => {
  const date = localDateFormat({ month: 'short', day: 'numeric' })
  const newYear = new Date(2027, 0, 1)
  expect(date(new Date(2026, 11, 31, 23, 59), newYear)).toContain('2026')
  expect(date(newYear, newYear)).not.toContain('2027')
})
