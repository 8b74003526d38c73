/** One shape for the answers of every judge. */
import { finiteNumber, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import type { AmbientIntent } from './intent'

/** In order of precedence for ties. */
export const JUDGE_KINDS = ['play_pause_media', 'switch_or_open_app', 'question', 'task', 'none'] as const
export type JudgeKind = (typeof JUDGE_KINDS)[number]

export interface JudgeResult {
  /** The probability that the line was meant for the application. */
  to_me: number
  kind: { choice: JudgeKind; probs: Record<string, number> }
  needs_screen: number | null
  latency_ms: number
  model: string
  backend: 'nuvro' | 'openrouter' | 'local'
  usage: { cost: number } | null
  /** Set for a line that was vetoed without a call. */
  intent?: AmbientIntent
}

export function normalizeJudgeResult(
  raw: unknown,
  backend: JudgeResult['backend'],
  measuredMs: number,
): JudgeResult {
  if (!isRecord(raw)) throw new Error('judge returned no result')
  const answers = isRecord(raw.answers)
    ? {
        toMe: recordOf(raw.answers.to_me).noul,
        kind: raw.answers.kind,
        needsScreen: recordOf(raw.answers.needs_screen).noul,
      }
    : {
        toMe: isRecord(raw.to_me) ? (raw.to_me.noul ?? raw.to_me.p) : (raw.to_me ?? undefined),
        kind: raw.kind,
        needsScreen: raw.needs_screen,
        latency: raw.latency_ms,
      }
  const toMe = clampProb(answers.toMe)
  if (toMe === null) throw new Error('judge result has no to_me probability')
  const cost = finiteNumber(recordOf(raw.usage).cost) ?? -1
  return {
    to_me: toMe,
    kind: normalizeKind(answers.kind),
    needs_screen: clampProb(answers.needsScreen),
    latency_ms: finiteNumber(answers.latency) ?? measuredMs,
    model: String(raw.model ?? ''),
    backend,
    usage: cost >= 0 ? { cost } : null,
  }
}

function clampProb(value: unknown): number | null {
  const number = Number(value)
  return Number.isFinite(number) ? Math.min(1, Math.max(0, number)) : null
}

function normalizeKind(raw: unknown): JudgeResult['kind'] {
  const { choice, probs, probabilities } = recordOf(raw)
  const given = recordOf(probs ?? probabilities)
  const kept = JUDGE_KINDS.flatMap(kind => {
    const probability = clampProb(given[kind])
    return probability === null ? [] : [[kind, probability] as const]
  })
  const named = JUDGE_KINDS.find(kind => kind === String(choice).trim())
  const likeliest = kept.toSorted(([, one], [, other]) => other - one)[0]?.[0]
  return { choice: named ?? likeliest ?? 'none', probs: Object.fromEntries(kept) }
}
