/** The models that Codex has noted in its home folder. */
import { join } from 'node:path'
import type { CatalogModel } from '../../../types'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { normalizeEfforts } from './catalogRows'
import { normalizeModelId } from './modelIds'
import { deriveModelLabel } from './modelLabels'

export interface CodexModelList {
  models: CatalogModel[]
  default: string | null
}

export async function loadCodexLive(codexHome: string): Promise<CodexModelList> {
  const [cache, config] = await Promise.all([readModelsCache(codexHome), readText(codexHome, 'config.toml')])
  return { models: parseCodexModelsCacheDetailed(cache), default: parseCodexConfigDefaultModel(config) }
}

/** All that the account can run, also what Codex hides from its own picker. */
export const listCodexModels = async (codexHome: string): Promise<CatalogModel[]> =>
  parseCodexModelsCache(await readModelsCache(codexHome))

export function parseCodexModelsCacheDetailed(cache: unknown): CatalogModel[] {
  return chatModelsOf(cache, entry => {
    const id = normalizeModelId(entry.slug || entry.id)
    if (!id || entry.visibility === 'hide' || entry.hidden === true) return undefined
    const efforts = normalizeEfforts(entry.supported_reasoning_levels)
    const speedModes = speedModesOf(entry)
    return { id, label: deriveModelLabel(id), ...(efforts && { efforts }), ...(speedModes && { speedModes }) }
  })
}

export function parseCodexModelsCache(cache: unknown): CatalogModel[] {
  return chatModelsOf(cache, entry => {
    const id = textOf(entry.slug || entry.id)
    return { id, label: id.replace(/^gpt-/, '').split('-').map(capitalizeLabel).join(' ') }
  })
}

/** A `model` below a section heading is that section's, not the default. */
export function parseCodexConfigDefaultModel(text: unknown): string | null {
  const [topLevel = ''] = textOf(text).split(/^\s*\[/m)
  return normalizeModelId(/^\s*model[ \t]*=[ \t]*(["'])(.*?)\1/m.exec(topLevel)?.[2]) ?? null
}

/** A repeated id keeps its first place, with the content of the last. */
function chatModelsOf(cache: unknown, rowOf: (entry: Fields) => CatalogModel | undefined): CatalogModel[] {
  const rows = listOf(recordOf(cache).models).flatMap(entry => rowOf(recordOf(entry)) ?? [])
  return [...new Map(rows.filter(isChatModel).map(row => [row.id, row])).values()]
}

/** The bare `gpt-5.6` works only with an API key: the turns of an account fail on it. */
const isChatModel = ({ id }: CatalogModel): boolean =>
  /^(?:gpt-|codex)/.test(id) && !/review|reserve/i.test(id) && id !== 'gpt-5.6'

function speedModesOf(entry: Fields): CatalogModel['speedModes'] {
  const tiers = entry.service_tiers ?? entry.serviceTiers
  const names = Array.isArray(tiers)
    ? tiers.map(tier => recordOf(tier).id)
    : (entry.additional_speed_tiers ?? entry.additionalSpeedTiers)
  if (!Array.isArray(names)) return undefined
  const offered = names.map(name => (name === 'priority' ? 'fast' : name))
  return (['fast', 'ultrafast'] as const).filter(mode => offered.includes(mode))
}

const readModelsCache = async (codexHome: string) => jsonOf(await readText(codexHome, 'models_cache.json'))

/** Codex may never have run: what can't be read lists nothing. */
const readText = (codexHome: string, name: string) => readTextOrEmpty(join(codexHome, name))
