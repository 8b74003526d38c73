/** What counts as a model's id, and whose models the catalog lists. Pages read this too. */
import type { CatalogEngineId, ModelCatalog } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { ENGINES } from '../engineFacts'

export const MODEL_CATALOG_ENGINES: readonly CatalogEngineId[] = ENGINES.map(({ id }) => id)

export const MODEL_ID_PATTERN = /^[a-z\d][\w.:/-]{0,99}$/i

export function normalizeModelId(value: unknown): string | undefined {
  const id = trimmedTextOf(value)
  return MODEL_ID_PATTERN.test(id) ? id : undefined
}

export const catalogEngineIds = (
  catalog: ModelCatalog | null | undefined,
  engine: CatalogEngineId,
): string[] => catalog?.engines[engine]?.models.map(({ id }) => id) ?? []

/** Of rows with the same id the first stays. */
export const firstOfEachId = <Row extends { id: string }>(rows: readonly Row[]): Row[] =>
  rows.filter(({ id }, index) => rows.findIndex(row => row.id === id) === index)
