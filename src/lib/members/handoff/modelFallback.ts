import { usageLimitHit } from '../brain/engineHolds'
import type { HandoffEngine } from './handoffRecord'

export const HANDOFF_FALLBACK_CLAUDE_MODEL = 'claude-opus-5-5'

const FABLE_LIMIT = /fable.{0,80}(?:limit|quota)|(?:limit|quota).{0,80}fable/i

/** Claude's Fable tier has a limit of its own, so another model may still work. That one never falls back again. */
export function handoffModelFallback(engine: HandoffEngine | null, failure: string): HandoffEngine | null {
  if (engine?.agent !== 'claude') return null
  const isOnFable = /fable/i.test(engine.model ?? '')
  if (engine.model && !isOnFable) return null
  // The default model may be Fable or not: then only a limit that names it counts.
  const isAtLimit =
    FABLE_LIMIT.test(failure) || (isOnFable && usageLimitHit({ ok: false, agent: { output: failure } }))
  return isAtLimit ? { ...engine, model: HANDOFF_FALLBACK_CLAUDE_MODEL } : null
}
