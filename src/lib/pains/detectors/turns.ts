import { recordOf } from '../../base/json/fields'
import { count } from '../../base/lists'
import type { TelemetryRow } from '../../telemetry/viewIncidents'
import { type Detector, firstMatch, OWNERS } from './detector'
import { counted, examplesOf, timesOf } from './evidence'

const CLASS_RULES: [string, RegExp][] = [
  ['interrupted', /interrupted before completion/i],
  ['engine_auth', /\b401\b|token expired|not logged in/i],
  ['engine_blocked', /\b403\b|disabled for nuvro/i],
  ['engine_model', /did not confirm/i],
]

const INTERRUPTED = {
  id: 'turns.interrupted',
  title: 'Turns end early: "Turn interrupted before completion"',
  owner: OWNERS.turnInterrupted,
  firstCheck:
    'Find the turn_receipt rows with status interrupted and check whether the app was closed, slept, or restarted mid-turn (compare with boot_start times).',
}

const ENGINE_ERROR = {
  id: 'turns.engine_error',
  title: 'Turns fail on engine or sign-in errors',
  owner: OWNERS.engine,
  firstCheck:
    'Open the receipts named in turn_receipt.path for the top class; expired tokens and "did not confirm the model" are engine-owner fixes.',
}

interface Failure {
  ts: number
  message: string
  turnClass: string
}

export const detectTurns: Detector = ({ rowsOf }) => {
  // Ignores agents' copies: they find their own unfinished turns at every start, which affects nobody.
  const rows = rowsOf('turn_start', 'turn_end', 'turn_receipt').filter(({ agentRun }) => !agentRun)
  const ofRequests = rows.filter(({ requestId }) => requestId)
  const turns = new Set(ofRequests.map(({ requestId }) => requestId)).size
  const failures = failuresOf(ofRequests)
  const completed = count(rows, ({ kind, ok }) => kind === 'turn_end' && ok === true)
  const exposure = timesOf(rows.filter(({ kind }) => kind === 'turn_start'))

  return [INTERRUPTED, ENGINE_ERROR].map(pain => {
    const own = failures.filter(({ turnClass }) => (turnClass === 'interrupted') === (pain === INTERRUPTED))
    const messages = own.map(({ message }) => message)
    return {
      ...pain,
      events: own.length,
      opportunities: turns,
      impact: 1,
      basis: 'a failed turn loses the answer the person asked for',
      times: timesOf(own),
      exposure,
      evidence: {
        failedTurns: own.length,
        turns,
        classes: counted(own, ({ turnClass }) => turnClass),
        examples: examplesOf(messages, { longest: 70, most: 2 }),
      },
      guard: {
        name: 'turns that complete',
        value: { turns, completed },
        rule: 'completed turns must not drop; a fix cannot win by refusing to start turns',
      },
      source: 'telemetry.jsonl turn_end, turn_receipt',
    }
  })
}

/** One failure per request: the first, unless only a later one names the cause. */
function failuresOf(rows: TelemetryRow[]): Failure[] {
  const byRequest = new Map<unknown, Failure>()
  for (const { ts, requestId, error, expectation, status } of rows.filter(hasFailed)) {
    const message = String(error || recordOf(expectation).detail || status || '')
    const turnClass = firstMatch(CLASS_RULES, message) ?? 'other'
    const kept = byRequest.get(requestId)
    if (!kept || (kept.turnClass === 'other' && turnClass !== 'other'))
      byRequest.set(requestId, { ts, message, turnClass })
  }
  return [...byRequest.values()]
}

function hasFailed({ kind, ok, status, error, aborted, source }: TelemetryRow): boolean {
  if (kind === 'turn_start' || (aborted === true && !error)) return false
  if (kind === 'turn_end') return ok === false || Boolean(error)
  const wasStopped = source === 'abort' && status === 'interrupted' && error === 'Stopped by user'
  return !wasStopped && Boolean(status) && status !== 'ok'
}
