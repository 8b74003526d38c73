/** The engines that a member can be given, and what runs each of them while nobody chats with the member. */
import type { MemberBrain, MemberEngine } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { MODEL_ID_PATTERN } from '../../engines/catalog/modelIds'

interface Lanes {
  /** Of wake loops and operate runs. */
  brain: MemberBrain
  /** Of continuous work; the engine can't keep working without one. */
  agent?: string
  /** The product's own lanes are their model. */
  model?: string
}

const LANES: Record<MemberEngine, Lanes> = {
  'nuvro2-fast': { brain: 'codex', agent: 'nuvro', model: 'fast' },
  'nuvro2-pro': { brain: 'codex', agent: 'nuvro', model: 'pro' },
  'nuvro2-max': { brain: 'codex', agent: 'nuvro', model: 'max' },
  'nuvro-api': { brain: 'codex', agent: 'nuvro', model: 'pro' },
  nuvro: { brain: 'codex' },
  claude: { brain: 'claude', agent: 'claude' },
  codex: { brain: 'codex', agent: 'codex' },
  'claude-acp': { brain: 'claude', agent: 'claude' },
  'codex-acp': { brain: 'codex', agent: 'codex' },
  cursor: { brain: 'cursor', agent: 'cursor' },
  devin: { brain: 'devin', agent: 'devin' },
  antigravity: { brain: 'antigravity', agent: 'agy' },
  grok: { brain: 'grok', agent: 'grok' },
  muse: { brain: 'codex' },
}

export const MEMBER_ENGINE_VALUES = Object.keys(LANES) as MemberEngine[]
export const MEMBER_BRAIN_VALUES = [...new Set(Object.values(LANES).map(({ brain }) => brain))]

const oneOf = <Value>(values: Value[], value: unknown): Value | null =>
  values.find(known => known === trimmedTextOf(value).toLowerCase()) ?? null

export const normalizeMemberEngine = (value: unknown) => oneOf(MEMBER_ENGINE_VALUES, value)
export const normalizeMemberBrain = (value: unknown) => oneOf(MEMBER_BRAIN_VALUES, value)

export const autonomousBrainForEngine = (engine: MemberEngine): MemberBrain => LANES[engine].brain

export type ContinuousChoice =
  | { ok: true; engine: string | null; agent: string | null; model: string | null }
  | { ok: false; code?: 'unsupported_engine'; error: string }

export function continuousEngineChoice(choice: { engine?: unknown; model?: unknown }): ContinuousChoice {
  const engine = MEMBER_ENGINE_VALUES.find(known => known === trimmedTextOf(choice.engine))
  const lanes = engine && LANES[engine]
  if (!engine || !lanes?.agent)
    return {
      ok: false,
      code: 'unsupported_engine',
      error:
        "Keep working is not available with the selected engine yet. Choose another engine in the teammate's chat.",
    }
  const model = lanes.model ?? (trimmedTextOf(choice.model) || null)
  if (model && !MODEL_ID_PATTERN.test(model))
    return { ok: false, error: 'The selected model is invalid. Choose a model again.' }
  return { ok: true, engine, agent: lanes.agent, model }
}
