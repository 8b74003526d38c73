import { numberOf } from '../../base/json/fields'
import { count } from '../../base/lists'
import { percentile } from '../../base/statistics'
import { latencyImpact } from '../finder/pain'
import { type Detector, OWNERS } from './detector'
import { examplesOf, numbersOf, timesOf } from './evidence'

const TEAM_CHAT_BUDGET_MS = 5000

export const detectTeamChat: Detector = ({ rowsOf }) => {
  const rows = rowsOf('team_chat_startup')
  const bad = rows.filter(({ ok, totalMs }) => ok === false || (numberOf(totalMs) ?? 0) > TEAM_CHAT_BUDGET_MS)
  const medianBadMs = percentile(numbersOf(bad, 'totalMs'), 0.5)
  const durations = numbersOf(rows, 'totalMs')
  const stages = rows.flatMap(({ failedStage }) => failedStage || [])

  return [
    {
      id: 'teamchat.slow_startup',
      title: 'Team chat is slow to appear or fails to start',
      owner: OWNERS.teamChat,
      events: bad.length,
      opportunities: rows.length,
      impact: medianBadMs === null ? 0.8 : latencyImpact(medianBadMs, TEAM_CHAT_BUDGET_MS),
      basis: 'median slow start against a 5s budget, log scale',
      times: timesOf(bad),
      evidence: {
        startups: rows.length,
        slowOrFailed: bad.length,
        failed: count(rows, ({ ok }) => ok === false),
        p50Ms: percentile(durations, 0.5),
        p90Ms: percentile(durations, 0.9),
        worstMs: percentile(durations, 1),
        failedStages: examplesOf(stages, { longest: 30, most: 3 }),
      },
      guard: {
        name: 'view mounted',
        value: { mounted: count(rows, ({ viewMounted }) => viewMounted === true), startups: rows.length },
        rule: 'mounted share must hold; a fix cannot win by skipping the first paint',
      },
      firstCheck:
        'Compare stageMs on the slowest team_chat_startup rows; the stage with the biggest share (usually first-paint) is where to start.',
      source: 'telemetry.jsonl team_chat_startup',
    },
  ]
}
