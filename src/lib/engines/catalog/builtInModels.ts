/** The models that are offered of an engine that doesn't tell its own. Pages begin with them too. */

import type { CatalogEngineId, CatalogModel } from '../../../types'
import { ANTIGRAVITY_FALLBACK_MODELS, DEFAULT_ANTIGRAVITY_MODEL } from '../acp/antigravity/antigravityModels'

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
  antigravity: ANTIGRAVITY_FALLBACK_MODELS,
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
  antigravity: DEFAULT_ANTIGRAVITY_MODEL,
  cursor: 'composer-2-5-fast',
  grok: 'grok-4.6',
  muse: 'muse-spark-1.1',
}
