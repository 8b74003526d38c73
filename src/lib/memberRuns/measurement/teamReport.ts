/** The weekly summaries of a project, and how they read in a terminal. */
import { pluralize } from '../../base/text/pluralize'
import { decisionsPath, readMeasuredRows, runsPath } from './measurementFiles'
import { type DecisionSummary, type RunSummary, summarizeDecisions, summarizeRuns } from './summaries'
import { weekLabel } from './weeks'

export type TeamReport = Awaited<ReturnType<typeof readTeamReport>>

export async function readTeamReport(root: string, window: { now?: Date; weeks?: number }) {
  const [runs, decisions] = await Promise.all([
    readMeasuredRows(runsPath(root)),
    readMeasuredRows(decisionsPath(root)),
  ])
  return {
    runs: summarizeRuns(runs.rows, window),
    decisions: summarizeDecisions(decisions.rows, window),
    skipped: runs.skipped + decisions.skipped,
  }
}

export function teamReportText({ runs, decisions, skipped }: TeamReport): string {
  const leftOut = skipped + runs.ignored + decisions.ignored + decisions.repeated_approvals
  return [
    'Decisions',
    ...decisions.weeks.map(week => `  ${weekLabel(week.week)}: ${weekText(week)}`),
    '',
    `Runs: ${runs.landed} of ${runs.total} landed`,
    ...runLines(runs).map(line => `  ${line}`),
    ...(leftOut > 0 ? ['', `Left out as unreadable or repeated: ${pluralize(leftOut, 'line')}`] : []),
  ].join('\n')
}

const weekText = (week: DecisionSummary['weeks'][number]) =>
  week.decisions === 0
    ? 'none'
    : `${week.accepted} accepted (${percent(week.no_rework_share)} without rework), ${week.revised} sent back, ${week.dropped} dropped; median time ${formatMinutes(week.median_minutes)}`

const runLines = ({
  engines,
  top_reasons,
  dollars_rows,
  dollars_total,
  tokens_rows,
  tokens_total,
}: RunSummary) => [
  ...engines.map(
    ({ engine, landed, failed, stalled, needs_user }) =>
      `${engine}: ${landed} landed, ${failed} failed, ${stalled} stalled, ${needs_user} waited for a person`,
  ),
  ...top_reasons.map(({ reason, count }) => `${pluralize(count, 'run')}: ${reason}`),
  `Cost: ${dollars_rows ? `$${dollars_total.toFixed(2)} in ${pluralize(dollars_rows, 'run')}` : 'not recorded'}`,
  `Tokens: ${tokens_rows ? `${tokens_total} in ${pluralize(tokens_rows, 'run')}` : 'not recorded'}`,
]

const formatMinutes = (minutes: number | null) =>
  minutes === null ? 'not recorded' : pluralize(Math.round(minutes * 10) / 10, 'minute')

const percent = (share: number | null) => (share === null ? 'n/a' : `${Math.round(share * 100)}%`)
