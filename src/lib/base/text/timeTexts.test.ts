import { afterEach, expect, test, vi } from 'vitest'
import { appleScriptDateString, isoFileStamp, isoLocalDateTimeWithOffset } from './timeTexts'

afterEach(() => vi.unstubAllEnvs())

test.each([
  ['Asia/Kolkata', '2026-03-01T21:05:03+05:30', 'Sunday, March 1, 2026 at 9:05 PM'],
  ['America/Sao_Paulo', '2026-03-01T12:35:03-03:00', 'Sunday, March 1, 2026 at 12:35 PM'],
  ['UTC', '2026-03-01T15:35:03+00:00', 'Sunday, March 1, 2026 at 3:35 PM'],
])('one moment in %s', (zone, iso, appleScript) => {
  vi.stubEnv('TZ', zone)
  const moment = new Date('2026-03-01T15:35:03Z')
  expect(isoLocalDateTimeWithOffset(moment)).toBe(iso)
  expect(appleScriptDateString(moment.toISOString())).toBe(appleScript)
  expect(isoFileStamp(moment)).toBe('2026-03-01T15-35-03-000Z')
})

test('a text that is no date has none', () => {
  expect(appleScriptDateString('next blue moon')).toBe('')
})
