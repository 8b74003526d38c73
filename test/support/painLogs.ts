/** Logs held in memory, to score and rank only. */

import { DAY_MS } from '../../src/lib/base/durations'
import type { Fields } from '../../src/lib/base/json/fields'
import { judgeContext } from '../../src/lib/pains/finder/analysis'
import { buildReport } from '../../src/lib/pains/finder/report'
import type { Sources } from '../../src/lib/pains/finder/sources'
import { sweepRow } from '../../src/lib/pains/gateSweep/gateRows'

export const NOON = new Date(2026, 2, 10, 12).getTime()

export const daysAgo = (days: number) => NOON - days * DAY_MS

export const rows = (length: number, kind: string, fields: Fields = {}): Fields[] =>
  Array.from({ length }, () => ({ ts: daysAgo(0.1), kind, ...fields }))

/** `statuses` has each test's status by name. */
export function sweptAt(ts: number, statuses: Record<string, string>) {
  const results = Object.entries(statuses).map(([name, status]) => ({
    file: `scripts/test-${name}.js`,
    status,
    tail: status,
  }))
  const ok = results.filter(({ status }) => status === 'ok').length
  return sweepRow({ total: results.length, ok, results }, 'abc', ts)
}

export function logsOf(given: Partial<Sources>) {
  const empty = {
    used: [],
    sleepWindows: null,
    telemetry: [],
    progress: [],
    teamRuns: [],
    gates: [],
    gateChecks: [],
  }
  const sources: Sources = { ...empty, ...given }
  const judge = judgeContext(sources, { personName: 'Ann' })
  return { judge, report: (now = NOON) => buildReport(sources, judge, now) }
}
