import { textOf } from '../../base/json/fields'
import { count } from '../../base/lists'
import { percentile } from '../../base/statistics'
import { rowSpansSleep } from '../../telemetry/stalls/sleepGap'
import type { TelemetryRow } from '../../telemetry/viewIncidents'
import { latencyImpact } from '../finder/pain'
import { type Detector, OWNERS } from './detector'
import { examplesOf, numbersOf, timesOf } from './evidence'

const LAG_BUDGET_MS = 2000

export const detectMainLoop: Detector = ({ rowsOf, sleepWindows: sleep }) => {
  const wasAwake = (row: TelemetryRow) =>
    !(sleep && row.ts >= sleep.from && rowSpansSleep(row, sleep.windows))
  // An idle gap counts unless the sleep log explains it: a freeze that only waits uses no processor either.
  const gaps = rowsOf('main_loop_lag', 'main_loop_idle_gap')
  const lags = gaps.filter(({ maxLagMs }) => typeof maxLagMs === 'number')
  const overBudget = lags.filter(({ maxLagMs }) => Number(maxLagMs) > LAG_BUDGET_MS)
  const stalls = overBudget.filter(wasAwake)
  const profiles = rowsOf('main_stall_profile')
  const frames = profiles.filter(wasAwake).map(({ frames }) => textOf(frames).split(/ \| | <= /, 1)[0])
  const durations = numbersOf(stalls, 'maxLagMs')
  const p90Ms = percentile(durations, 0.9)

  return [
    {
      id: 'mainloop.stalls',
      title: 'The app freezes: main process stalls over 2 seconds',
      owner: OWNERS.mainLoop,
      events: stalls.length,
      opportunities: null,
      impact: latencyImpact(p90Ms, LAG_BUDGET_MS),
      basis: 'p90 stall against a 2s budget, log scale',
      times: timesOf(stalls),
      evidence: {
        stallsOverBudget: stalls.length,
        p90Ms,
        worstMs: percentile(durations, 1),
        profiledStalls: frames.length,
        topFrames: examplesOf(frames, { longest: 70, most: 3 }),
        sleepTaggedStalls: overBudget.length - stalls.length,
        sleepTaggedProfiles: profiles.length - frames.length,
        idleGapsTaggedByMonitor: count(gaps, ({ kind }) => kind === 'main_loop_idle_gap'),
        sleepEvidence: sleep ? 'pmset sleep log' : 'unavailable, nothing excluded',
      },
      guard: {
        name: 'stall samples kept',
        value: { lagRows: lags.length, profileRows: profiles.length },
        rule: 'the monitor must keep reporting; fewer lag rows is not a win unless worst stall also falls',
      },
      firstCheck:
        'Read the top main_stall_profile frame, open the matching function in src/main.ts or what it loads, and look for synchronous file reads or JSON parsing on the main process.',
      source: 'telemetry.jsonl main_loop_lag, main_stall_profile',
    },
  ]
}
