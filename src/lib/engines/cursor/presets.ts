/** The models that the lane offers, as Cursor names them. */
import { DEFAULT_CODEX_MODEL } from '../codex/codexModels'

export const DEFAULT_CURSOR_PRESET = 'composer-2-5-fast'
/** For a backend that doesn't know the default yet. */
export const FALLBACK_CURSOR_PRESET = 'composer-2-fast'

export interface ModelSelection {
  id: string
  params: { id: string; value: string }[]
}

const selection = (id: string, params: Record<string, string>): ModelSelection => ({
  id,
  params: Object.entries(params).map(([id, value]) => ({ id, value })),
})

const DEFAULT_SELECTION = selection('composer-2.5', { fast: 'true' })
const reasoner = (reasoning: string) =>
  selection(DEFAULT_CODEX_MODEL, { context: '1m', reasoning, fast: 'false' })

const CURSOR_MODEL_PRESETS = new Map([
  [DEFAULT_CURSOR_PRESET, DEFAULT_SELECTION],
  [FALLBACK_CURSOR_PRESET, selection('composer-2', { fast: 'true' })],
  ['gpt-6-astra-medium', reasoner('medium')],
  ['gpt-6-astra-high', reasoner('high')],
])

/** Saved chats still name these. */
const CURSOR_MODEL_PRESET_ALIASES = new Map([
  ['gpt-5.5-medium', 'gpt-6-astra-medium'],
  ['gpt-5.5-high', 'gpt-6-astra-high'],
])

export const cursorModelSelection = (preset: string): ModelSelection =>
  CURSOR_MODEL_PRESETS.get(CURSOR_MODEL_PRESET_ALIASES.get(preset) ?? preset) ?? DEFAULT_SELECTION
