/** What the last weeks of the two measurement files come to. Lines that can't be counted are told as `ignored`. */
import { type Fields, numberOf, textOf } from '../../base/json/fields'
import { median, sum } from '../../base/statistics'
import { DECISION_ACTIONS } from './decisions'
import { REASONS } from './failureReasons'
import { RUN_OUTCOMES } from './runRecords'
import { lastWeeks, weekStart } from './weeks'

export type DecisionSummary = ReturnType<typeof summarizeDecisions>
export type RunSummary = ReturnType<typeof summarizeRuns>

export function summarizeDecisions(rows: Fields[], { now = new Date(), weeks = 4 } = {}) {
  const readable = inTimeOrder(rows).filter(
    row => DECISION_ACTIONS.some(action => action === row.action) && typeof row.rework === 'boolean',
  )
  // Two branches can each approve a card, and both lines survive the merge. The earliest counts.
  const approved = new Set<unknown>()
  const counted = readable.filter(
    row => row.action !== 'approve' || (!approved.has(row.card_id) && approved.add(row.card_id)),
  )
  return {
    weeks: lastWeeks(now, weeks).map(week => ({
      week,
      ...decisionCounts(counted.filter(row => weekStart(row.at) === week)),
    })),
    ignored: rows.length - readable.length,
    repeated_approvals: readable.length - counted.length,
  }
}

export function summarizeRuns(rows: Fields[], { now = new Date(), weeks = 4 } = {}) {
  const readable = inTimeOrder(rows).filter(row => RUN_OUTCOMES.some(outcome => outcome === row.outcome))
  const mondays = new Set<string | null>(lastWeeks(now, weeks))
  const runs = readable.filter(row => mondays.has(weekStart(row.at)))
  const failures = runs.filter(row => row.outcome === 'failed' || row.outcome === 'stalled')
  const reported = (field: string) => runs.map(row => numberOf(row[field]) ?? 0).filter(amount => amount > 0)
  const [dollars, tokens] = [reported('dollars'), reported('tokens')]
  return {
    total: runs.length,
    landed: countOf(runs, 'outcome', 'landed'),
    engines: largestGroupsFirst(runs, engineKey).map(([engine, its]) => ({
      engine,
      landed: countOf(its, 'outcome', 'landed'),
      failed: countOf(its, 'outcome', 'failed'),
      stalled: countOf(its, 'outcome', 'stalled'),
      needs_user: countOf(its, 'outcome', 'needs_user'),
      total: its.length,
    })),
    failed_total: failures.length,
    top_reasons: largestGroupsFirst(failures, row => textOf(row.reason) || REASONS.other)
      .slice(0, 3)
      .map(([reason, its]) => ({ reason, count: its.length })),
    dollars_total: sum(dollars),
    dollars_rows: dollars.length,
    tokens_total: sum(tokens),
    tokens_rows: tokens.length,
    ignored: rows.length - readable.length,
    first_at: readable[0] ? new Date(timeOf(readable[0])).toISOString().slice(0, 10) : null,
  }
}

function decisionCounts(rows: Fields[]) {
  const accepted = rows.filter(row => row.action === 'approve')
  const withoutRework = countOf(accepted, 'rework', false)
  const minutes = rows.flatMap(row => numberOf(row.minutes_to_decide) ?? [])
  return {
    decisions: rows.length,
    accepted: accepted.length,
    accepted_without_rework: withoutRework,
    no_rework_share: accepted.length > 0 ? withoutRework / accepted.length : null,
    revised: countOf(rows, 'action', 'revise'),
    dropped: countOf(rows, 'action', 'drop'),
    median_minutes: median(minutes),
    total_minutes: sum(minutes),
    minutes_recorded: minutes.length,
  }
}

const timeOf = (row: Fields) => Date.parse(textOf(row.at))

/** Drops the rows without a time. */
const inTimeOrder = (rows: Fields[]) =>
  rows.filter(row => !Number.isNaN(timeOf(row))).sort((one, other) => timeOf(one) - timeOf(other))

const countOf = (rows: Fields[], field: string, value: unknown) =>
  rows.filter(row => row[field] === value).length

const engineKey = ({ engine }: Fields) =>
  engine === 'unknown' ? 'engine not known' : textOf(engine) || 'no engine started'

function largestGroupsFirst(rows: Fields[], keyOf: (row: Fields) => string): [string, Fields[]][] {
  return [...new Set(rows.map(keyOf))]
    .map((key): [string, Fields[]] => [key, rows.filter(row => keyOf(row) === key)])
    .sort(([oneKey, one], [otherKey, other]) => other.length - one.length || oneKey.localeCompare(otherKey))
}
