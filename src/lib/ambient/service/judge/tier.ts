/** What follows from a verdict. Both the live trigger and the replay of marked lines decide here. */
import { finiteNumber } from '../../../base/json/fields'

export const JUDGE_ACT_P = 0.7
export const JUDGE_HOLD_P = 0.5
/** How long a doubtful line waits to be judged together with the next. */
export const JUDGE_HOLD_MS = 10_000
export const JUDGE_MAX_PER_MIN = 30

export interface JudgeVerdict {
  /** The probability that the line was meant for the application. */
  to_me: number
  kind?: { choice?: string; probs?: Record<string, number> }
  needs_screen?: number | null
  latency_ms?: number | null
  model?: string | null
  backend?: string
}

export type JudgeTier = 'none' | 'hold' | 'act' | 'answer' | 'job'

const TIER_OF_KIND = new Map<string, JudgeTier>([
  ['play_pause_media', 'act'],
  ['switch_or_open_app', 'act'],
  ['question', 'answer'],
  ['task', 'job'],
])

/** A verdict on two lines together never holds again. */
export function decideJudgeTier(
  verdict: JudgeVerdict | null | undefined,
  { combined = false, bar = JUDGE_ACT_P } = {},
): { tier: JudgeTier; kind: string; p: number | null } {
  const p = finiteNumber(verdict?.to_me)
  const kind = verdict?.kind?.choice ?? 'none'
  const tier = TIER_OF_KIND.get(kind)
  if (p === null || !tier) return { tier: 'none', kind, p }
  return { tier: p >= bar ? tier : p >= JUDGE_HOLD_P && !combined ? 'hold' : 'none', kind, p }
}
