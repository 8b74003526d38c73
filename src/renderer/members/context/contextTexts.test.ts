import { expect, test } from 'vitest'
import type { NuvroLogEntry } from '../../../types'
import { deskActivitySummary, featureExcerpt, runReceiptLabel, shortAge } from './contextTexts'

const now = Date.UTC(2026, 5)

test.each([
  [59, 'now'],
  [61 * 60, '1h ago'],
  [167 * 3600, '6d ago'],
  [168 * 3600, new Date(now - 168 * 3_600_000).toLocaleDateString()],
])('%i seconds ago', (seconds, text) => expect(shortAge(now - seconds * 1000, now)).toBe(text))

test('a log that needs a follow-up never reads as a result', () => {
  const log = { date: '2026-06-01', status: 'needs_followup', result: 'Half of it', ask: '' } as NuvroLogEntry
  expect(deskActivitySummary([log])).toEqual({
    label: '2026-06-01',
    detail: 'Needs follow-up: last task did not finish cleanly',
  })
})

test('paths and documents are shown without their wrapping', () => {
  expect(['/p/nuvro/runs/a.json', '/p/state/a.json'].map(runReceiptLabel)).toEqual([
    'nuvro/runs/a.json',
    'state/a.json',
  ])
  expect(featureExcerpt('--- idea.md ---\n# Frost\n')).toBe('# Frost')
})
