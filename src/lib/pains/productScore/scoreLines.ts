/**
 * The four measured lines that tell how well the product works for its users, and which one to work on. Lower is
 * better.
 */

import { WEEK_MS } from '../../base/durations'
import { type Fields, numberOf } from '../../base/json/fields'
import { median } from '../../base/statistics'

/**
 * A line passes at `pass` or below, `pain` weighs it against the others, and `minDelta` is the least that counts as
 * movement. An instant line can be measured again at once; a slow one comes from a week of real use.
 */
export const DEFINITIONS = [
  { id: 'red_checks', label: 'Failing main checks', kind: 'instant', pass: 0, pain: 5, minDelta: 1 },
  { id: 'design_warnings', label: 'Design warnings', kind: 'instant', pass: 0, pain: 2, minDelta: 1 },
  { id: 'failed_chat_turns', label: 'Failed chat turns', kind: 'slow', pass: 0.02, pain: 5, minDelta: 0.005 },
  { id: 'first_screen_ms', label: 'First screen (ms)', kind: 'slow', pass: 800, pain: 4, minDelta: 50 },
] as const

export type ScoreLine = (typeof DEFINITIONS)[number] & {
  better: 'lower'
  value: number | null
  samples: number
  measuredAt: string
  gap: number | null
}

export type ScoreTarget = ScoreLine & { needsReproTest: boolean }

export interface TelemetryCounts {
  turns: number
  failed: number
  /** The milliseconds until the first screen. */
  startup: number[]
}

export interface RawMeasurement {
  redChecks?: number | null
  checkSamples?: number
  designWarnings?: number | null
  designSamples?: number
  telemetry?: TelemetryCounts
  measuredAt: string
}

const TRIES_BEFORE_SET_ASIDE = 3

export const telemetryAccumulator = (): TelemetryCounts => ({ turns: 0, failed: 0, startup: [] })

/** Counts a record of the last seven days, unless it comes from an agent's or a test's copy. */
export function addTelemetry(counts: TelemetryCounts, event: Fields, now: number): TelemetryCounts {
  const ts = numberOf(event.ts)
  if (event.agentRun === true || ts === null || ts < now - WEEK_MS || ts > now) return counts
  if (event.kind === 'turn_end' && !(event.aborted && event.status === 'app_quit')) {
    counts.turns++
    if (hasFailed(event)) counts.failed++
  }
  const totalMs = numberOf(event.totalMs) ?? -1
  if (event.kind === 'team_chat_startup' && totalMs >= 0) counts.startup.push(totalMs)
  return counts
}

export function buildLines(raw: RawMeasurement): ScoreLine[] {
  const { turns, failed, startup } = raw.telemetry ?? telemetryAccumulator()
  const readings = {
    red_checks: { value: raw.redChecks ?? null, samples: raw.checkSamples ?? 0 },
    design_warnings: { value: raw.designWarnings ?? null, samples: raw.designSamples ?? 0 },
    failed_chat_turns: { value: turns > 0 ? failed / turns : null, samples: turns },
    first_screen_ms: { value: median(startup), samples: startup.length },
  }
  return DEFINITIONS.map(definition => {
    const reading = readings[definition.id]
    const gap = normalizedGap({ ...definition, ...reading })
    return { ...definition, better: 'lower', ...reading, measuredAt: raw.measuredAt, gap }
  })
}

/** Null for an unmeasured line, or a value without samples. */
export const measuredValue = ({ value, samples }: Pick<ScoreLine, 'value' | 'samples'>): number | null =>
  samples > 0 ? numberOf(value) : null

/** A line's distance from passing, in a unit that all lines share. */
export function normalizedGap(
  line: Pick<ScoreLine, 'value' | 'samples' | 'pass' | 'minDelta'>,
): number | null {
  const value = measuredValue(line)
  return value === null ? null : Math.max(0, value - line.pass) / Math.max(Math.abs(line.pass), line.minDelta)
}

/** The worst line; of equals, the first. */
export function pickTarget(lines: ScoreLine[], history: Fields[] = []): ScoreTarget | null {
  const weight = (line: ScoreLine) => line.pain * (normalizedGap(line) ?? 0)
  const [target] = lines
    .filter(line => weight(line) > 0 && !isSetAside(line, history))
    .sort((one, other) => weight(other) - weight(one))
  return target ? { ...target, needsReproTest: target.kind === 'slow' } : null
}

function isSetAside(line: ScoreLine, history: Fields[]): boolean {
  const tries = history.filter(row => row.targetId === line.id).slice(-TRIES_BEFORE_SET_ASIDE)
  return tries.length === TRIES_BEFORE_SET_ASIDE && !tries.some(row => row.moved === true)
}

const hasFailed = ({ ok, aborted, error = null, exitCode }: Fields) =>
  ok === false || Boolean(aborted) || error !== null || Number(exitCode ?? 0) !== 0
