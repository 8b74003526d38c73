/** Merges what the engines' programs report, what the backend adds and what is built in. Reads and starts nothing. */
import type { CatalogEngine, CatalogEngineId, CatalogModel, ModelCatalog } from '../../../types'
import { listOf, recordOf } from '../../base/json/fields'
import { isRetiredClaudeModel } from '../claude/claudeModels'
import { FALLBACK_ENGINE_MODELS, FALLBACK_RECOMMENDED } from './builtInModels'
import { normalizeCatalogEntries, normalizeRemoteCatalog } from './catalogRows'
import { MODEL_CATALOG_ENGINES, normalizeModelId } from './modelIds'

/** What one engine's program reports. */
export interface LiveModelList {
  models: unknown[]
  default?: string | null
}

type ByEngine = { readonly [Engine in CatalogEngineId]?: unknown }

/** The sources may come from files, so their shape is unchecked. */
export interface CatalogSources {
  /** A `LiveModelList` or its bare rows. */
  live?: ByEngine
  remote?: unknown
  /** The model that each program uses when it is told none. */
  cliDefaults?: ByEngine
  now?: number
}

const IS_OFFERED: { readonly [Engine in CatalogEngineId]?: (id: string) => boolean } = {
  claude: id => !isRetiredClaudeModel(id),
  // Its lane knows these presets, and would silently run its default for any other id.
  cursor: id => FALLBACK_ENGINE_MODELS.cursor.some(preset => preset.id === id),
}

export function buildModelCatalog({
  live = {},
  remote,
  cliDefaults = {},
  now = Date.now(),
}: CatalogSources = {}): ModelCatalog {
  const remoteEngines = normalizeRemoteCatalog(remote).engines

  function entryOf(engine: CatalogEngineId): CatalogEngine {
    const own = liveRowsOf(live[engine])
    const added = remoteEngines[engine]
    // A program's list is all that the account can run. Only Claude runs any id, whatever its menu shows.
    const isComplete = own.length > 0 && engine !== 'claude'
    const others = isComplete ? {} : { remote: added?.models, fallback: FALLBACK_ENGINE_MODELS[engine] }
    const models = mergeEngineModels({ live: own, ...others }).filter(
      ({ id }) => IS_OFFERED[engine]?.(id) ?? true,
    )
    const recommended = [
      added?.recommended,
      cliDefaults[engine],
      recordOf(live[engine]).default,
      FALLBACK_RECOMMENDED[engine],
    ]
      .map(normalizeModelId)
      .find(wanted => models.some(({ id }) => id === wanted))
    return { recommended: recommended ?? null, models }
  }

  const entries = MODEL_CATALOG_ENGINES.map(engine => [engine, entryOf(engine)])
  return {
    version: 1,
    updatedAt: now,
    engines: Object.fromEntries(entries),
    sources: {
      live: MODEL_CATALOG_ENGINES.filter(engine => liveRowsOf(live[engine]).length > 0),
      remote: Boolean(remote),
    },
  }
}

export const liveRowsOf = (list: unknown): unknown[] => listOf(recordOf(list).models ?? list)

/** In order, live rows come first. In what a row says, remote wins over live and live over built-in. */
function mergeEngineModels(
  sources: { [Source in 'live' | 'remote' | 'fallback']?: unknown },
): CatalogModel[] {
  const live = normalizeCatalogEntries(sources.live)
  const remote = normalizeCatalogEntries(sources.remote)
  const fallback = normalizeCatalogEntries(sources.fallback)
  const merged = new Map([...live, ...remote, ...fallback].map(({ id }) => [id, {} as CatalogModel]))
  for (const row of [...fallback, ...live, ...remote]) Object.assign(merged.get(row.id)!, row)
  return [...merged.values()]
}
