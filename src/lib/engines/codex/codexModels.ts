/** Which Codex model a turn really uses. A chat may remember one that the signed-in account no longer has. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, jsonOf } from '../../base/json/json'
import type { LogTelemetry } from '../../telemetry/telemetryLog'

export const DEFAULT_CODEX_MODEL = 'gpt-6-astra'

const CODEX_FALLBACK_MODEL_IDS = [
  DEFAULT_CODEX_MODEL,
  'gpt-6.1-terra',
  'gpt-6.1-sol',
  'gpt-6-sol',
  'gpt-6-luna',
  'gpt-5.6-terra',
  'gpt-5.6-sol',
  'gpt-5.5',
]

/** Renamed by its maker. */
const SUCCESSORS = new Map([['gpt-5.6', 'gpt-5.6-sol']])

const MODEL_ID = /^[a-z\d][\w.:/-]{0,99}$/i

export interface CodexModelsNeeds {
  /** The Codex home folder. */
  codexHome: () => string
  /** The Codex models of the last model catalog. */
  catalogIds: () => readonly string[]
  logTelemetry: LogTelemetry
}

export function createCodexModelChoice({ codexHome, catalogIds, logTelemetry }: CodexModelsNeeds) {
  return async function resolveDesktopCodexModel(wanted: unknown): Promise<string> {
    const id = typeof wanted === 'string' ? wanted.trim() : ''
    if (!id) return DEFAULT_CODEX_MODEL
    const successor = SUCCESSORS.get(id)
    if (successor) return successor
    if (CODEX_FALLBACK_MODEL_IDS.includes(id) || catalogIds().includes(id)) return id
    if ((await accountModelIds(codexHome())).includes(id)) return id
    // Anything else may be the person's own words.
    if (MODEL_ID.test(id)) logTelemetry('codex_model_healed', { from: id, to: DEFAULT_CODEX_MODEL })
    return DEFAULT_CODEX_MODEL
  }
}

/** What Codex itself has noted of the account's models. */
async function accountModelIds(codexHome: string): Promise<string[]> {
  const cache = jsonOf(await readFile(join(codexHome, 'models_cache.json'), 'utf8').catch(() => ''))
  const models = isRecord(cache) && Array.isArray(cache.models) ? cache.models.filter(isRecord) : []
  return models
    .map(({ slug, id }) => slug || id)
    .filter(id => typeof id === 'string')
    .filter(id => /^(?:gpt-|codex)/.test(id) && !/review|reserve/i.test(id))
}
