/** The models that a picker offers until the application has asked the engines themselves. */
import type { CatalogEngineId, CatalogModel } from '../../../types'

const ALL_BUT_ULTRA: CatalogModel['efforts'] = ['low', 'medium', 'high', 'xhigh', 'max']

export const FALLBACK_ENGINE_MODELS: Readonly<Record<CatalogEngineId, readonly CatalogModel[]>> = {
  codex: [
    { id: 'gpt-6.1-terra', label: '6.1 Terra', efforts: ALL_BUT_ULTRA },
    { id: 'gpt-6.1-sol', label: '6.1 Sol', efforts: ALL_BUT_ULTRA },
    { id: 'gpt-6-astra', label: '6 Astra' },
    { id: 'gpt-6-sol', label: '6 Sol' },
    { id: 'gpt-6-luna', label: '6 Luna' },
    { id: 'gpt-5.6-terra', label: '5.6 Terra' },
    { id: 'gpt-5.6-sol', label: '5.6 Sol' },
    { id: 'gpt-5.5', label: '5.5' },
  ],
  claude: [
    { id: 'claude-fable-5-1', label: 'Fable 5.1' },
    { id: 'claude-opus-5-5', label: 'Opus 5.5' },
    { id: 'claude-sonnet-5-5', label: 'Sonnet 5.5' },
    { id: 'claude-haiku-5-5', label: 'Haiku 5.5' },
  ],
  devin: [
    { id: 'swe-2-high', label: 'SWE-2 High' },
    { id: 'swe-2-medium', label: 'SWE-2 Medium' },
    { id: 'swe-2-max', label: 'SWE-2 Max' },
    { id: 'swe-1.7', label: 'SWE-1.7' },
    { id: 'swe-1.7-lightning', label: 'SWE-1.7 Lightning' },
    { id: 'swe-1.6', label: 'SWE-1.6' },
    { id: 'swe-1.6-fast', label: 'SWE-1.6 Fast' },
  ],
  antigravity: [
    { id: 'gemini-4-neon-high', label: 'Gemini 4 Neon (High)' },
    { id: 'gemini-4-neon-xhigh', label: 'Gemini 4 Neon (XHigh)' },
    { id: 'gemini-4-neon-medium', label: 'Gemini 4 Neon (Medium)' },
    { id: 'gemini-4-neon-low', label: 'Gemini 4 Neon (Low)' },
    { id: 'gemini-4-carbon-high', label: 'Gemini 4 Carbon (High)' },
    { id: 'gemini-4-carbon-medium', label: 'Gemini 4 Carbon (Medium)' },
    { id: 'gemini-4-argon-high', label: 'Gemini 4 Argon (High)' },
    { id: 'gemini-4-argon-medium', label: 'Gemini 4 Argon (Medium)' },
    { id: 'gemini-4-hydrogen-high', label: 'Gemini 4 Hydrogen (High)' },
    { id: 'gemini-3.8-flash-medium', label: 'Gemini 3.8 Flash (Medium)' },
    { id: 'claude-opus-5-5-high', label: 'Claude Opus 5.5 (High)' },
    { id: 'claude-sonnet-5-5-medium', label: 'Claude Sonnet 5.5 (Medium)' },
  ],
  cursor: [
    { id: 'composer-2-5-fast', label: 'Composer 2.5 Fast' },
    { id: 'gpt-6-astra-medium', label: '6 Astra · medium effort' },
    { id: 'gpt-6-astra-high', label: '6 Astra · high effort' },
  ],
  grok: [{ id: 'grok-4.6', label: 'Grok 4.6' }],
  muse: [{ id: 'muse-spark-1.1', label: 'Muse Spark 1.1' }],
}

export const FALLBACK_RECOMMENDED: Readonly<Record<CatalogEngineId, string>> = {
  codex: 'gpt-6-astra',
  claude: 'claude-sonnet-5-5',
  devin: 'swe-2-max',
  antigravity: 'gemini-4-neon-high',
  cursor: 'composer-2-5-fast',
  grok: 'grok-4.6',
  muse: 'muse-spark-1.1',
}
