/** Model rows as others wrote them, and the backend's document of such rows. What is malformed drops out. */
import type { CatalogEngineId, CatalogModel } from '../../../types'
import { listOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { firstOfEachId, MODEL_CATALOG_ENGINES, normalizeModelId } from './modelIds'
import { deriveModelLabel, modelVersionLabel } from './modelLabels'

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max', 'ultra'] as const
const SPEED_MODES = ['fast', 'ultrafast'] as const

/** Lets the backend add models, and recommend one, without a new release. */
export interface RemoteCatalog {
  engines: { [Engine in CatalogEngineId]?: { models: CatalogModel[]; recommended?: string } }
}

export function normalizeCatalogEntry(raw: unknown): CatalogModel | null {
  const row = recordOf(raw)
  const id = normalizeModelId(row.id || row.slug || row.model)
  if (!id) return null
  const label = trimmedTextOf(row.label) || trimmedTextOf(row.display_name) || deriveModelLabel(id)
  const efforts = normalizeEfforts(row.efforts ?? row.supported_reasoning_levels)
  const { speedModes } = row
  return {
    id,
    label: modelVersionLabel(id, label),
    ...(efforts && { efforts }),
    ...(Array.isArray(speedModes) && { speedModes: SPEED_MODES.filter(mode => speedModes.includes(mode)) }),
  }
}

export const normalizeCatalogEntries = (rows: unknown): CatalogModel[] =>
  listOf(rows).flatMap(row => normalizeCatalogEntry(row) ?? [])

/** Takes names, or records with an `effort`. Never answers an empty list. */
export function normalizeEfforts(value: unknown): CatalogModel['efforts'] {
  const names = new Set(listOf(value).map(item => trimmedTextOf(recordOf(item).effort ?? item)))
  const efforts = [...names].flatMap(name => EFFORTS.find(effort => effort === name) ?? [])
  return efforts.length > 0 ? efforts : undefined
}

/** A document lists its models by engine, or in one list whose rows name their engine, or in both ways. */
export function normalizeRemoteCatalog(raw: unknown): RemoteCatalog {
  const document = recordOf(raw)
  const engines: RemoteCatalog['engines'] = {}
  for (const engine of MODEL_CATALOG_ENGINES) {
    const nested = recordOf(recordOf(document.engines)[engine])
    const flat = listOf(document.models)
      .map(recordOf)
      .filter(row => row.engine === engine)
    const models = firstOfEachId(normalizeCatalogEntries([...listOf(nested.models), ...flat]))
    const recommended = [nested.recommended, ...flat.map(row => row.recommended === true && row.id)]
      .map(normalizeModelId)
      .findLast(Boolean)
    if (models.length > 0 || recommended) engines[engine] = { models, ...(recommended && { recommended }) }
  }
  return { engines }
}
