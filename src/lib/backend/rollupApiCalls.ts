import { percentile, sum } from '../base/statistics'
import { scrubApiRoute } from './scrubApiRoute'

/** What the calls of one route cost. */
export interface ApiCallGroup {
  method: string
  route: string
  count: number
  /** Answered by the read cache; they count neither as failed nor as timed. */
  cached: number
  failed: number
  timed: number
  /** Null without a timed call. */
  p50: number | null
  p95: number | null
  totalMs: number
}

/** Sums up the `api_call` lines of the telemetry log by method and route, the costliest first. */
export function rollupApiCalls(
  lines: Record<string, unknown>[],
  { includeAgentRuns = false, sinceTs = 0 } = {},
): ApiCallGroup[] {
  const groups = new Map<string, { group: ApiCallGroup; timings: number[] }>()
  for (const line of lines) {
    if (line.kind !== 'api_call' || (line.agentRun && !includeAgentRuns)) continue
    if (sinceTs && !(Number(line.ts) >= sinceTs)) continue
    const method = String(line.method || 'GET')
    const route = scrubApiRoute(String(line.route ?? ''))
    const key = `${method} ${route}`
    const { group, timings } = groups.get(key) ?? { group: emptyGroup(method, route), timings: [] }
    groups.set(key, { group, timings })

    group.count += 1
    if (line.cached === true) {
      group.cached += 1
      continue
    }
    const { status, durationMs } = line
    if (!(typeof status === 'number' && status >= 200 && status <= 399)) group.failed += 1
    if (typeof durationMs === 'number' && durationMs >= 0 && durationMs < Infinity) timings.push(durationMs)
  }
  return [...groups.values()]
    .map(({ group, timings }) => ({ ...group, ...timesOf(timings) }))
    .sort((a, b) => b.totalMs - a.totalMs || b.count - a.count)
}

const emptyGroup = (method: string, route: string): ApiCallGroup => ({
  method,
  route,
  count: 0,
  cached: 0,
  failed: 0,
  ...timesOf([]),
})

function timesOf(timings: number[]) {
  return {
    timed: timings.length,
    p50: percentile(timings, 0.5),
    p95: percentile(timings, 0.95),
    totalMs: sum(timings),
  }
}
