/** What the pickers offer once a catalog has arrived, or as long as there is none. */

import { FALLBACK_ENGINE_MODELS } from '../../../lib/engines/catalog/builtInModels'
import { modelVersionLabel } from '../../../lib/engines/catalog/modelLabels'
import { currentClaudeModelId } from '../../../lib/engines/claude/claudeModels'
import type { CatalogModel, ModelCatalog } from '../../../types'
import type { EngineDefaults } from '../../chat/model'
import type { ModelProvider } from '../engineSettings'
import {
  computeNewModelKeys,
  type HiddenModels,
  modelKey,
  type SeenModels,
  visibleEngineModels,
} from './modelCatalog'

export interface PickerModel extends CatalogModel {
  /** Seen for the first time in the last days. */
  isNew?: boolean
}

type PickedEngine = ModelProvider | 'cursor'
export type OfferedModels = Readonly<Record<PickedEngine, readonly PickerModel[]>>

/** Models that the engine's program lists but that a chat can't use. */
const USABLE: { readonly [Engine in PickedEngine]?: (id: string) => boolean } = {
  codex: id => /^(?:gpt-|codex)/.test(id),
  claude: id => id.startsWith('claude-') && currentClaudeModelId(id) === id,
}

export interface OfferedModelsInputs {
  catalog?: ModelCatalog | null
  hidden: HiddenModels
  seen: SeenModels
  defaults: EngineDefaults
  now: number
}

/** Answers also the seen models as they are to be kept for the next time. */
export function offeredModels({ catalog, hidden, seen: before, defaults, now }: OfferedModelsInputs): {
  models: OfferedModels
  seen: SeenModels
} {
  const { newKeys, seen } = computeNewModelKeys(catalog, before, now)
  const modelsOf = (engine: PickedEngine, inUse: string | undefined): PickerModel[] => {
    const listed = catalog?.engines[engine]?.models ?? []
    const usable = listed.filter(({ id }) => USABLE[engine]?.(id) ?? true)
    const rows = usable.length > 0 ? usable : FALLBACK_ENGINE_MODELS[engine]
    return visibleEngineModels(rows, hidden[engine], [inUse]).map(row => ({
      ...row,
      label: modelVersionLabel(row.id, row.label),
      isNew: newKeys.includes(modelKey(engine, row.id)),
    }))
  }
  return {
    models: {
      codex: modelsOf('codex', defaults.codexModel),
      claude: modelsOf('claude', defaults.claudeModel),
      devin: modelsOf('devin', defaults.devinModel),
      antigravity: modelsOf('antigravity', defaults.antigravityModel),
      cursor: modelsOf('cursor', defaults.cursorModel),
    },
    seen,
  }
}
