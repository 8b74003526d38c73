/** Reads the merged catalog of models: what an engine offers, what the person has hidden, and what is new. */

import { DAY_MS } from '../../../lib/base/durations'
import { isRecord } from '../../../lib/base/json/json'
import {
  catalogEngineIds,
  MODEL_CATALOG_ENGINES,
  normalizeModelId,
} from '../../../lib/engines/catalog/modelIds'
import type { CatalogEngineId, CatalogModel, CodexSpeedMode, ModelCatalog } from '../../../types'

export const NEW_MODEL_WINDOW_MS = 7 * DAY_MS

type Catalog = ModelCatalog | null | undefined

const modelsOf = (catalog: Catalog, engine: CatalogEngineId): readonly CatalogModel[] =>
  catalog?.engines[engine]?.models ?? []

export function catalogRecommendedModel(catalog: Catalog, engine: CatalogEngineId): string | undefined {
  const ids = catalogEngineIds(catalog, engine)
  const recommended = catalog?.engines[engine]?.recommended
  return ids.find(id => id === recommended) ?? ids[0]
}

/** The ids of models that the person doesn't want to see, by engine. */
export type HiddenModels = { readonly [Engine in CatalogEngineId]?: readonly string[] }

export function normalizeHiddenModels(raw: unknown): HiddenModels {
  const hidden = isRecord(raw) ? raw : {}
  const idsOf = (list: unknown) =>
    Array.isArray(list) ? [...new Set(list.flatMap(id => normalizeModelId(id) ?? []))] : []
  const entries = MODEL_CATALOG_ENGINES.map(engine => [engine, idsOf(hidden[engine])] as const)
  return Object.fromEntries(entries.filter(([, ids]) => ids.length > 0))
}

/** Models in `keepIds` stay, even hidden ones. */
export const visibleEngineModels = <Model extends Pick<CatalogModel, 'id'>>(
  models: readonly Model[],
  hiddenIds: readonly string[] = [],
  keepIds: readonly (string | undefined)[] = [],
): Model[] => models.filter(({ id }) => !hiddenIds.includes(id) || keepIds.includes(id))

/** When each model was first seen, in milliseconds, by `modelKey`. */
export type SeenModels = Readonly<Record<string, number>>

export const modelKey = (engine: CatalogEngineId, modelId: string): string => `${engine}:${modelId}`

export function normalizeSeenModels(raw: unknown): SeenModels {
  const entries = Object.entries(isRecord(raw) ? raw : {}).map(([key, time]) => [key, Number(time)] as const)
  return Object.fromEntries(
    entries.filter(([key, time]) => /^[a-z\d-]+:/.test(key) && Number.isFinite(time) && time > 0),
  )
}

/** On the very first load nothing is new: the person doesn't know the old ones either. */
export function computeNewModelKeys(
  catalog: Catalog,
  seen: SeenModels,
  now: number,
  windowMs = NEW_MODEL_WINDOW_MS,
): { newKeys: string[]; seen: SeenModels } {
  const isFirstLoad = Object.keys(seen).length === 0
  const firstSeen = isFirstLoad ? Math.max(1, now - windowMs - 1) : now
  const keys = MODEL_CATALOG_ENGINES.flatMap(engine =>
    catalogEngineIds(catalog, engine).map(id => modelKey(engine, id)),
  )
  const updated = { ...Object.fromEntries(keys.map(key => [key, firstSeen])), ...seen }
  return { newKeys: keys.filter(key => now - updated[key]! <= windowMs), seen: updated }
}

export function codexSpeedModesFor(catalog: Catalog, modelId: string | undefined): CodexSpeedMode[] {
  const model = modelsOf(catalog, 'codex').find(({ id }) => id === modelId)
  return ['standard', ...(model?.speedModes ?? ['fast' as const])]
}

export const codexSpeedModeForModel = (
  catalog: Catalog,
  modelId: string | undefined,
  mode: CodexSpeedMode,
): CodexSpeedMode => (codexSpeedModesFor(catalog, modelId).includes(mode) ? mode : 'standard')
