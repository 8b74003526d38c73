import { count, groupBy } from '../../base/lists'
import { percentile } from '../../base/statistics'
import { localDayKey } from '../../base/text/localDay'
import { threeDecimals } from '../finder/pain'
import { type Detector, firstMatch, OWNERS } from './detector'
import { countBy, examplesOf, numbersOf, timesOf } from './evidence'

const CLASS_RULES: [keyof typeof TEXTS, RegExp][] = [
  ['connection_reset', /ECONNRESET|ECONNREFUSED|EPIPE|socket hang up/i],
  ['dns', /ENOTFOUND|EAI_AGAIN|ERR_NAME_NOT_RESOLVED/i],
  ['timeout', /timed out|ETIMEDOUT|timeout/i],
]

const TEXTS = {
  connection_reset: {
    title: 'Inbox refresh fails with connection resets',
    firstCheck:
      'Open ~/.tarquen/telemetry.jsonl, filter inbox_snapshot rows whose error contains ECONNRESET, and compare their timestamps with the integrator retry path; check whether the reset hits one request or both views at once.',
  },
  dns: {
    title: 'Inbox cannot reach the Nuvro API (name lookup fails)',
    firstCheck:
      'Filter inbox_snapshot rows with ENOTFOUND; if they cluster when the laptop wakes or switches network, the fix is a wait-and-retry on resume, not a server change.',
  },
  timeout: {
    title: 'Gmail inbox calls time out and serve stale mail',
    firstCheck:
      'Filter inbox_snapshot rows with "timed out" and check the stale and ageMinutes fields to see how old the mail shown to the user was.',
  },
  other: {
    title: 'Inbox refresh fails for other reasons',
    firstCheck: 'Group inbox_snapshot errors that are not reset, DNS, or timeout and read the top class.',
  },
}

export const detectInbox: Detector = ({ rowsOf }) => {
  // Ignores an agent's copy whose fake backend lacks an answer, as this affects nobody.
  const rows = rowsOf('inbox_snapshot').filter(
    row => !(row.agentRun && /not in the fake/i.test(`${row.error}`)),
  )
  const good = rows.filter(({ ok, error }) => ok === true && !error)
  const guard = {
    name: 'inbox snapshots that succeed',
    value: {
      snapshots: rows.length,
      ok: good.length,
      okRate: threeDecimals(good.length / Math.max(1, rows.length)),
      p90OkMs: percentile(numbersOf(good, 'durationMs'), 0.9),
    },
    rule: 'snapshots and ok count must not drop; a fix cannot win by skipping refreshes',
  }
  const withError = rows.filter(({ error }) => error)
  const byClass = groupBy(withError, ({ error }) => inboxClass(String(error)))

  return Object.entries(TEXTS).map(([name, texts]) => {
    const hits = byClass.get(name) ?? []
    const failed = count(hits, ({ ok }) => ok === false)
    const stale = hits.length - failed
    const days = countBy(hits, ({ ts }) => localDayKey(ts))
    const errors = hits.map(({ error }) => error)
    return {
      id: `inbox.${name}`,
      ...texts,
      owner: OWNERS.inbox,
      events: hits.length,
      opportunities: rows.length,
      impact: (0.8 * failed + 0.4 * stale) / hits.length,
      basis: 'failed refresh 0.8, stale answer 0.4',
      times: timesOf(hits),
      evidence: {
        failedRefreshes: failed,
        staleAnswers: stale,
        retriedByApp: count(hits, ({ retried }) => retried === true),
        activeDays: days.slice(0, 4).map(([day, times]) => `${day}: ${times}`),
        examples: examplesOf(errors, { longest: 60, most: 2 }),
      },
      guard,
      source: 'telemetry.jsonl inbox_snapshot',
    }
  })
}

const inboxClass = (error: string) => firstMatch(CLASS_RULES, error) ?? 'other'
