import { describe, expect, test } from 'vitest'
import { daysAgo, logsOf, NOON, rows, sweptAt } from '../../../../test/support/painLogs'
import { hundredTurns } from '../../../../test/support/painsAtWork'
import type { Fields } from '../../base/json/fields'
import type { RankedPain } from '../finder/report'
import { pickCandidate } from './candidate'
import type { Baseline, Handoff } from './handoffState'
import { judgeHandoff } from './judgement'

const iso = (time: number) => new Date(time).toISOString()

describe('choosing', async () => {
  const report = await logsOf({ gates: [sweptAt(NOON, { voice: 'fail' })] }).report()
  const pain = report.pains[0]!
  const view = { id: 'view.incident.chat', score: 2 }
  const trend = (direction: string, last24h: number) =>
    ({ trend: { direction, last24h, prev24h: 8 } }) as RankedPain
  const filed = (length: number, fields: Partial<Handoff> = {}) =>
    Array(length).fill({
      painId: 'other',
      owner: 'other',
      status: 'open',
      filedDate: '2026-03-01',
      ...fields,
    })
  const provenToday = { status: 'proven', filedDate: report.date } as const

  test.each<[string, Partial<RankedPain>, Handoff[]]>([
    ['chosen', trend('down', 5), filed(5)],
    ['chosen', view, filed(6, { owner: 'voice-owner' })],
    ['chosen', {}, filed(1, { painId: pain.id, status: 'proven', provenAt: iso(NOON - 1) })],
    ['fixed_since_report', {}, filed(1, { painId: pain.id, status: 'proven', provenAt: iso(NOON) })],
    ['no_active_pain', { active: false }, []],
    ['quiet', trend('quiet', 0), []],
    ['trending_down_hard', trend('down', 4), []],
    ['score_too_low', { score: 9 }, []],
    ['already_open', {}, filed(1, { painId: pain.id, status: 'landed' })],
    ['owner_busy', {}, filed(1, { owner: 'voice-owner' })],
    ['owner_not_on_team', { owner: 'nobody' }, []],
    ['needs_a_person_to_prove', { proofNeeds: 'Ann must speak.' }, []],
    ['max_open', {}, filed(6)],
    ['daily_cap', {}, filed(6, provenToday)],
    ['view_incident_open', view, filed(1, { painId: 'view.incident.feed' })],
    ['view_incident_daily_cap', view, filed(1, { painId: 'view.incident.feed', ...provenToday })],
  ])('%s', (why, changes, handoffs) => {
    const pains = [{ ...pain, ...changes }]
    const { skipped, reason } = pickCandidate({ ...report, pains }, handoffs, slug => slug === 'voice-owner')
    expect(skipped[0]?.why ?? reason ?? 'chosen').toBe(why)
  })
})

describe('judging', () => {
  const FILED = daysAgo(9)
  const filingDay = hundredTurns(FILED, 10)
  const oldest = rows(1, 'log_began', { ts: daysAgo(16) })
  const mail = (ts: number, good: number, error: string) => [
    ...rows(good, 'inbox_snapshot', { ts, ok: true }),
    ...rows(10, 'inbox_snapshot', { ts, ok: false, error }),
  ]
  const crash = rows(1, 'renderer_gone', { ts: FILED, view: 'chat' })

  interface Case {
    atFiling?: Fields[]
    /** The log's current rows. */
    today: Fields[]
    landedDaysAgo?: number
  }

  test.each<[string, string, Case]>([
    ['proven', '', { today: [...oldest, ...filingDay, ...hundredTurns(NOON, 8)] }],
    ['proven', 'same-window check was skipped', { today: hundredTurns(NOON, 0) }],
    ['waiting', '', { today: hundredTurns(NOON, 9), landedDaysAgo: 6.9 }],
    ['reopened', '15 at filing, 14 now, 7 days after', { today: hundredTurns(NOON, 9), landedDaysAgo: 7.5 }],
    ['proven', '', { today: hundredTurns(NOON, 1).slice(0, 100) }],
    [
      'reopened',
      'turns fell from 100 to 49 on the live window',
      { today: hundredTurns(NOON, 1).slice(0, 98) },
    ],
    ['reopened', 'its rows were excluded rather than fixed', { today: oldest }],
    [
      'reopened',
      'filing-day window guard "turns that complete" turns fell from 100 to 99',
      { today: [...oldest, ...filingDay.slice(2)] },
    ],
    [
      'reopened',
      'okRate fell from 0.9 to 0.833',
      { atFiling: mail(FILED, 90, 'timeout'), today: mail(NOON, 50, 'timeout') },
    ],
    [
      'reopened',
      'inbox.timeout disappeared but inbox.other appeared',
      { atFiling: mail(FILED, 9, 'timeout'), today: mail(NOON, 9, 'slow') },
    ],
    [
      'reopened',
      'is now reported as inbox.other',
      { atFiling: mail(FILED, 9, 'timeout'), today: [...oldest, ...mail(FILED, 9, 'slow')] },
    ],
    [
      'waiting',
      'Waiting for the affected view',
      { atFiling: crash, today: rows(1, 'desktop_view_shown', { ts: daysAgo(2), view: 'chat' }) },
    ],
    ['proven', '', { atFiling: crash, today: rows(1, 'desktop_view_shown', { view: 'chat' }) }],
  ])('%s: %s', async (outcome, words, { atFiling = filingDay, today, landedDaysAgo = 1 }) => {
    const { pains, generatedAt } = await logsOf({ telemetry: atFiling }).report(FILED)
    const pain = pains[0]!
    const baseline: Baseline = { ...pain, events: null, generatedAt, windowDays: 7, painIds: [pain.id] }
    const handoff = {
      painId: pain.id,
      owner: pain.owner,
      baseline,
      landedAt: iso(daysAgo(landedDaysAgo)),
    } as Handoff
    const judgement = await judgeHandoff(handoff, logsOf({ telemetry: today }).judge, NOON)
    expect(judgement.outcome).toBe(outcome)
    expect([...judgement.reasons, ...judgement.notes].join('; ')).toContain(words)
  })
})
