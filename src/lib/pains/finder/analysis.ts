/** Runs the detectors over the logs up to a given time: for today's report, yesterday's trend, a fix's proof. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { DAY_MS } from '../../base/durations'
import type { Fields } from '../../base/json/fields'
import { type TelemetryRow, viewWasShown } from '../../telemetry/viewIncidents'
import { DETECTORS } from '../detectors'
import type { AnalysisContext } from '../detectors/detector'
import { compareTexts } from '../detectors/evidence'
import { buildPain, isViewIncident, type Pain, RECENT_DAYS } from './pain'
import type { Sources } from './sources'

export const WINDOW_DAYS = 7

/** What the handoff needs to judge a fix. */
export interface JudgeContext {
  windowDays: number
  /** All pains in the period that ends at `time`, ranked. */
  analyzeAt(time: number): Promise<Pain[]>
  viewOpenedAfter(view: string, from: number, until: number): boolean
  /** The time of the oldest readable telemetry row. */
  coverageFrom: number | null
}

export function judgeContext(
  sources: Sources,
  { personName = '', windowDays = WINDOW_DAYS } = {},
): JudgeContext {
  const telemetry = sources.telemetry.filter(hasTime)

  function contextAt(now: number): AnalysisContext {
    const isInWindow = (time: number) => time > now - windowDays * DAY_MS && time <= now
    const inWindow = <Row extends { ts: number }>(rows: Row[]) => rows.filter(({ ts }) => isInWindow(ts))
    const tel = inWindow(telemetry)
    return {
      now,
      personName,
      tel,
      rowsOf: (...kinds) => tel.filter(({ kind }) => kinds.includes(kind)),
      progress: sources.progress,
      teamRuns: sources.teamRuns.filter(({ atMs }) => isInWindow(atMs)),
      gates: inWindow(sources.gates),
      gateChecks: inWindow(sources.gateChecks),
      sleepWindows: sources.sleepWindows,
    }
  }

  return {
    windowDays,
    async analyzeAt(time) {
      await nextTurn()
      return rank(await analyze(contextAt(time)))
    },
    viewOpenedAfter: (view, from, until) =>
      telemetry.some(row => row.ts > from && row.ts <= until && viewWasShown(row, view)),
    coverageFrom: telemetry.reduce<number | null>((oldest, { ts }) => Math.min(oldest ?? ts, ts), null),
  }
}

/** A view that was recently unusable comes before all other pains, whatever their scores. */
export function rank(pains: Pain[]): Pain[] {
  const isUrgent = ({ id, daysSinceLast }: Pain) =>
    Number(isViewIncident(id) && daysSinceLast !== null && daysSinceLast <= RECENT_DAYS)
  return pains.toSorted(
    (one, other) =>
      isUrgent(other) - isUrgent(one) ||
      other.score - one.score ||
      other.frequency.last24h - one.frequency.last24h ||
      other.frequency.events - one.frequency.events ||
      compareTexts(one.id, other.id),
  )
}

async function analyze(context: AnalysisContext): Promise<Pain[]> {
  const pains: Pain[] = []
  for (const detect of DETECTORS) {
    // Yields between detectors, which would together block the thread for too long.
    await nextTurn()
    try {
      const findings = detect(context).filter(({ events }) => events > 0)
      pains.push(...findings.map(finding => buildPain(finding, context.now)))
    } catch {
      // Rows that break one detector must not hide the others' findings.
    }
  }
  return pains
}

const hasTime = (row: Fields): row is TelemetryRow => typeof row.ts === 'number'
