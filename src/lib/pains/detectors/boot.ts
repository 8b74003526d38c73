import { count, sortedBy } from '../../base/lists'
import { percentile } from '../../base/statistics'
import type { TelemetryRow } from '../../telemetry/viewIncidents'
import { latencyImpact } from '../finder/pain'
import { type Detector, OWNERS } from './detector'
import { numbersOf, timesOf } from './evidence'

const BOOT_BUDGET_MS = 10_000
const BOOT_SAME_LAUNCH_MS = 2000

type Completion = TelemetryRow & { durationMs: number }

export const detectBoot: Detector = ({ rowsOf }) => {
  const starts = rowsOf('boot_start')
  const completions = rowsOf('boot_complete').filter(
    (row): row is Completion => typeof row.durationMs === 'number',
  )
  const launches = distinctBoots(completions)
  const neverFinished = count(starts, ({ ts }) => !launches.some(beganAt(ts)))
  const slow = launches.filter(({ durationMs }) => durationMs > BOOT_BUDGET_MS)
  const [durations, slowDurations] = [numbersOf(launches, 'durationMs'), numbersOf(slow, 'durationMs')]
  const p50Ms = percentile(durations, 0.5)
  const boots = launches.length + neverFinished

  return [
    {
      id: 'boot.slow',
      title: 'App boot is slow or never finishes',
      owner: OWNERS.boot,
      events: slow.length + neverFinished,
      opportunities: boots,
      // From slow boots only, so that a fast majority doesn't hide them.
      impact: slow.length > 0 ? latencyImpact(percentile(slowDurations, 0.5), BOOT_BUDGET_MS) : 0.6,
      basis: 'median slow boot against a 10s budget, log scale',
      times: timesOf(slow),
      evidence: {
        boots,
        overBudget: slow.length,
        neverFinished,
        repeatCompletions: completions.length - launches.length,
        p50Ms,
        p90Ms: percentile(durations, 0.9),
        worstMs: percentile(slowDurations, 1),
        devBuilds: count(launches, ({ dev }) => dev === true),
        slowest: sortedBy(slowDurations, ms => -ms).slice(0, 3),
      },
      guard: {
        name: 'boots that complete',
        value: { started: starts.length, completed: completions.length, p50Ms },
        rule: 'completed boots must not drop; a fix cannot win by dropping boot_complete rows',
      },
      firstCheck:
        'Look at the slowest boot_complete rows next to boot_start. Durations over a few minutes usually mean the machine slept or a startup stage waited on the network; check main_loop_lag and team_chat_startup stage timings in the same minutes.',
      source: 'telemetry.jsonl boot_start, boot_complete',
    },
  ]
}

/**
 * Several windows may report their loading time since the same start: one that opens an hour later is no hour-long
 * boot.
 */
function distinctBoots(completions: Completion[]): Completion[] {
  const launches: Completion[] = []
  for (const row of sortedBy(completions, ({ ts }) => ts))
    if (!launches.some(beganAt(row.ts - row.durationMs))) launches.push(row)
  return launches
}

const beganAt = (start: number) => (launch: Completion) =>
  Math.abs(launch.ts - launch.durationMs - start) <= BOOT_SAME_LAUNCH_MS
