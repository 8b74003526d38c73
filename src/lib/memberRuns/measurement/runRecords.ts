/** One line of `runs.jsonl` for every finished run of a member. */
import { type Fields, finiteNumber, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { appendJsonLines, readJsonLinesFile } from '../../projects/ownFiles'
import { classifyFailureReason, REASONS, type ReasonClass } from './failureReasons'
import { lineOrNull, runsPath } from './measurementFiles'

export const RUN_OUTCOMES = ['landed', 'failed', 'stalled', 'needs_user'] as const
export type RunOutcome = (typeof RUN_OUTCOMES)[number]

export interface RunRecord {
  /** When the run ended. */
  at: string
  member: string | null
  /** Null when none was started, "unknown" when the runner couldn't tell. */
  engine: string | null
  model: string | null
  outcome: RunOutcome
  reason: string | null
  reason_class: ReasonClass | null
  seconds: number | null
  /** Never 0, like `dollars`: what wasn't measured must not read as free. */
  tokens: number | null
  dollars: number | null
  card_id: string | null
  /** "landed" says only that the engine finished; this, that it moved a task or committed real work. */
  useful: boolean
}

export interface RunRecordOptions {
  now?: Date
  cardId?: string | null
}

/** Every other status is no run: a plan, a wait, a stop. */
const OUTCOME_OF_STATUS = new Map<unknown, RunOutcome>([
  ['operated', 'landed'],
  ['live_proof', 'landed'],
  ['timed_out', 'stalled'],
  ['needs_user', 'needs_user'],
  ['failed', 'failed'],
  ['rate_limited', 'failed'],
])

/** Answers the record that it wrote for a tick's receipt. Never fails: measuring a run must not break it. */
export async function recordRun(
  root: string,
  payload: unknown,
  options?: RunRecordOptions,
): Promise<RunRecord | null> {
  try {
    const record = buildRunRecord(payload, options)
    if (!record) return null
    if (!isRecord(recordOf(payload).agent) && (await repeatsLastLine(root, record))) return null
    await appendJsonLines(runsPath(root), [record])
    return record
  } catch {
    return null
  }
}

export function buildRunRecord(
  payload: unknown,
  { now = new Date(), cardId = process.env.NUVRO_CARD_ID }: RunRecordOptions = {},
): RunRecord | null {
  if (!isRecord(payload)) return null
  const hasAgent = isRecord(payload.agent)
  const outcome = OUTCOME_OF_STATUS.get(payload.status)
  // A live proof is a check at start-up, and would flatter the share that landed.
  if (!outcome || payload.live_proof === true || !(hasAgent || payload.mode === 'execute')) return null

  const agent = recordOf(payload.agent)
  const usage = recordOf(agent.usage)
  // A tick that ended before any engine started isn't charged to the one it would have used.
  const brain = hasAgent ? recordOf(payload.brain) : {}
  const engine = lineOrNull(agent.engine) ?? lineOrNull(brain.agent)
  const { reason, reason_class } = reasonOf(outcome, engine, payload)
  return {
    at: now.toISOString(),
    member: lineOrNull(payload.member),
    engine,
    model: lineOrNull(agent.model) ?? lineOrNull(brain.model),
    outcome,
    reason,
    reason_class,
    seconds: secondsOf(payload) ?? secondsOf(agent),
    tokens: aboveZero(agent.tokens ?? usage.total_tokens ?? usage.tokens),
    dollars: aboveZero(agent.cost_usd ?? agent.dollars ?? usage.cost_usd),
    card_id: lineOrNull(cardId) ?? lineOrNull(recordOf(payload.active_goal).id),
    useful: outcome === 'landed' && payload.useful_change === true,
  }
}

function reasonOf(outcome: RunOutcome, engine: string | null, payload: Fields) {
  if (outcome === 'landed') return { reason: null, reason_class: null }
  if (outcome === 'needs_user') return { reason: REASONS.needs_user, reason_class: outcome }
  const agent = recordOf(payload.agent)
  return classifyFailureReason({
    engine,
    timedOut: outcome === 'stalled' || agent.timed_out === true,
    reason: textOf(payload.reason),
    text: `${textOf(agent.error)}\n${textOf(agent.stderr)}`,
  })
}

/** A member that is held at the same point in every tick leaves only the first line of the streak. */
async function repeatsLastLine(root: string, { member, outcome, reason_class }: RunRecord): Promise<boolean> {
  const last = (await readJsonLinesFile(runsPath(root))).findLast(row => row.member === member)
  return !!last && !last.engine && last.outcome === outcome && last.reason_class === reason_class
}

function secondsOf({ started_at, finished_at }: Fields): number | null {
  const ms = Date.parse(textOf(finished_at)) - Date.parse(textOf(started_at))
  return ms >= 0 ? Math.round(ms / 100) / 10 : null
}

function aboveZero(value: unknown): number | null {
  const amount = finiteNumber(value) ?? 0
  return amount > 0 ? amount : null
}
