/** How Devin, Grok and Claude's adapter tell their models. Anything of another shape gives no rows. */
import type { CatalogModel } from '../../../types'
import { listOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { claudeModelVersion, isRetiredClaudeModel } from '../claude/claudeModels'
import { FALLBACK_ENGINE_MODELS } from './builtInModels'
import { firstOfEachId, normalizeModelId } from './modelIds'
import { deriveModelLabel } from './modelLabels'

/** From what `devin models list` prints. */
export function parseDevinModelsList(text: unknown): (CatalogModel & { isNewHint: boolean })[] {
  const rows = linesOf(text).flatMap(line => {
    const [, word, label = '', note = ''] = /^\s{2}(\S+)\s{2,}(.*?)\s*(?:\[([^\]]*)\]\s*)?$/.exec(line) ?? []
    const id = normalizeModelId(word)
    if (!id || id === 'aliases:') return []
    return { id, label: label || deriveModelLabel(id), isNewHint: /(?:^|[\s,])new(?:$|[\s,])/i.test(note) }
  })
  return firstOfEachId(rows)
}

/** From what `grok models` prints. */
export function parseGrokModelsList(text: unknown): { models: CatalogModel[]; default: string | null } {
  const models: CatalogModel[] = []
  let defaultId: string | null = null
  for (const line of linesOf(text)) {
    const [, word, mark] = /^\s+[*-]\s+(\S+)(\s+\(default\))?\s*$/.exec(line) ?? []
    const id = normalizeModelId(word)
    if (id) models.push({ id, label: deriveModelLabel(id) })
    defaultId = normalizeModelId(mark ? id : /^\s*Default model:\s*(\S+)/.exec(line)?.[1]) ?? defaultId
  }
  return { models: firstOfEachId(models), default: defaultId }
}

/** From the answer that opened a session: the newest of each family, by its full id even where the menu has an alias. */
export function parseClaudeAcpModels(
  session: unknown,
  knownIds: readonly string[] = FALLBACK_ENGINE_MODELS.claude.map(({ id }) => id),
): CatalogModel[] {
  const rows = menuOf(session).flatMap(({ value, name }) => {
    const [, family, version = ''] = /^(opus|sonnet|haiku|fable)\s+(\d+(?:\.\d+)?)$/i.exec(name) ?? []
    const byName = family && `claude-${family.toLowerCase()}-${version.replace('.', '-')}`
    const modelId = /^claude-[a-z\d-]+$/.test(value) ? value : byName
    if (!modelId) return []
    const id =
      knownIds.find(known => known !== modelId && known.replace(/-\d{8}$/, '') === modelId) ?? modelId
    const rank = rankOf(id)
    return rank && !isRetiredClaudeModel(id)
      ? { id, label: family ? name : deriveModelLabel(id), ...rank }
      : []
  })
  const newest = rows.filter(row => !rows.some(other => other.family === row.family && other.rank > row.rank))
  return firstOfEachId(newest).map(({ id, label }) => ({ id, label }))
}

function menuOf(session: unknown): { value: string; name: string }[] {
  const { configOptions, models } = recordOf(session)
  const options = listOf(configOptions)
    .map(recordOf)
    .find(({ id, category }) => id === 'model' || category === 'model')?.options
  const [entries, idField] = Array.isArray(options)
    ? [options, 'value']
    : [listOf(recordOf(models).availableModels), 'modelId']
  return entries.map(recordOf).map(entry => ({
    // A suffix such as "[1m]" chooses the size of the context, not the model.
    value: trimmedTextOf(entry[idField]).replace(/\[[^\]]*\]$/, ''),
    name: trimmedTextOf(entry.name),
  }))
}

function rankOf(id: string): { family: string; rank: number } | undefined {
  const [, family, major] = /^claude-([a-z]+)-(\d+)/.exec(id) ?? []
  return family ? { family, rank: Number(major) * 100 + (claudeModelVersion(id)?.minor ?? 0) } : undefined
}

const linesOf = (text: unknown) => textOf(text).split(/\r?\n/)
