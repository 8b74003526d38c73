/** Which Codex model a turn really uses. A chat may remember one that the signed-in account no longer has. */
import { trimmedTextOf } from '../../base/json/fields'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { FALLBACK_ENGINE_MODELS, FALLBACK_RECOMMENDED } from '../catalog/builtInModels'
import { listCodexModels } from '../catalog/codexModelLists'
import { MODEL_ID_PATTERN } from '../catalog/modelIds'

export const DEFAULT_CODEX_MODEL = FALLBACK_RECOMMENDED.codex

const CODEX_FALLBACK_MODEL_IDS = FALLBACK_ENGINE_MODELS.codex.map(({ id }) => id)

/** Renamed by its maker. */
const SUCCESSORS = new Map([['gpt-5.6', 'gpt-5.6-sol']])

export interface CodexModelsNeeds {
  /** The Codex home folder. */
  codexHome: () => string
  /** The Codex models of the last model catalog. */
  catalogIds: () => readonly string[]
  logTelemetry: LogTelemetry
}

export function createCodexModelChoice({ codexHome, catalogIds, logTelemetry }: CodexModelsNeeds) {
  return async function resolveDesktopCodexModel(wanted: unknown): Promise<string> {
    const id = trimmedTextOf(wanted)
    if (!id) return DEFAULT_CODEX_MODEL
    const successor = SUCCESSORS.get(id)
    if (successor) return successor
    if (CODEX_FALLBACK_MODEL_IDS.includes(id) || catalogIds().includes(id)) return id
    if ((await listCodexModels(codexHome())).some(model => model.id === id)) return id
    // Anything else may be the person's own words.
    if (MODEL_ID_PATTERN.test(id)) logTelemetry('codex_model_healed', { from: id, to: DEFAULT_CODEX_MODEL })
    return DEFAULT_CODEX_MODEL
  }
}
