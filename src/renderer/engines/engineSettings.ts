/** Small readings of an engine's settings, shared by the picker and the settings screens. */
import { capitalizeLabel } from '../../lib/base/text/capitalizeLabel'
import type { Backend, CatalogEngineId } from '../../types'

export type ModelProvider = Extract<CatalogEngineId, 'codex' | 'claude' | 'devin' | 'antigravity'>

const PROVIDERS: { readonly [Engine in Backend]?: ModelProvider } = {
  codex: 'codex',
  claude: 'claude',
  'claude-acp': 'claude',
  devin: 'devin',
  antigravity: 'antigravity',
}

/** Whose models the person can choose from for this engine, if any. */
export const modelProviderOf = (engine: Backend): ModelProvider | undefined => PROVIDERS[engine]

export const isCodexEngine = (engine: Backend): boolean => engine === 'codex'

export const modelLabelOf = (models: readonly { id: string; label: string }[], id: string): string =>
  models.find(model => model.id === id)?.label ?? id

export const reasoningEffortLabel = (effort: string): string =>
  effort === 'xhigh' ? 'XHigh' : capitalizeLabel(effort)

export { capitalizeLabel }
