import { afterEach, expect, test, vi } from 'vitest'
import { isoFileStamp, isoLocalDateTimeWithOffset, withLocalTimes } from './timeTexts'

afterEach(() => vi.unstubAllEnvs())

test.each([
  ['Asia/Kolkata', '2026-03-01T21:05:03+05:30'],
  ['America/Sao_Paulo', '2026-03-01T12:35:03-03:00'],
  ['UTC', '2026-03-01T15:35:03+00:00'],
])('one moment in %s', (zone, iso) => {
  vi.stubEnv('TZ', zone)
  const moment = new Date('2026-03-01T15:35:03Z')
  expect(isoLocalDateTimeWithOffset(moment)).toBe(iso)
  expect(isoFileStamp(moment)).toBe('2026-03-01T15-35-03-000Z')
  expect(withLocalTimes(`Ended at ${moment.toISOString()}.`)).toMatch(/^Ended at \D*[12]\D.*:[03]5.*\.$/)
})
