import { spelledAsTyped } from '../../../lib/base/text/spelledAsTyped'
import type { IndexedFile } from '../../../types'
import type { RecentDoc } from '../markdownRecents'
import { fuzzyScorer } from './fuzzyPathScore'

const NAME_BONUS = 4
const PATH_FACTOR = 0.7
const RECENT_BONUS = 5

export type RankedDoc = IndexedFile & { recent: boolean }

export function rankQuickOpenDocs(
  query: string,
  files: readonly IndexedFile[],
  recents: readonly RecentDoc[],
  limit = 50,
): RankedDoc[] {
  const wanted = spelledAsTyped(query.trim())
  const recentPaths = new Set(recents.map(({ path }) => path))
  const ranked = wanted ? bestMatches(wanted, files, recentPaths, limit) : recentsFirst(files, recents, limit)
  return ranked.map(file => ({ ...file, recent: recentPaths.has(file.path) }))
}

function recentsFirst(
  files: readonly IndexedFile[],
  recents: readonly RecentDoc[],
  limit: number,
): IndexedFile[] {
  const recentFiles = new Map(recents.map(({ path, name }) => [path, { path, rel: name, name }]))
  const others = keepingFirst<IndexedFile>(limit, (a, b) => a.rel.localeCompare(b.rel))
  for (const file of files) {
    if (recentFiles.has(file.path)) recentFiles.set(file.path, file)
    else others.offer(file)
  }
  return [...recentFiles.values(), ...others.kept].slice(0, limit)
}

function bestMatches(query: string, files: readonly IndexedFile[], recentPaths: Set<string>, limit: number) {
  const scoreOf = fuzzyScorer(query)
  const best = keepingFirst<{ file: IndexedFile; exact: number; score: number }>(
    limit,
    (a, b) => b.exact - a.exact || b.score - a.score,
  )
  for (const file of files) {
    const [name, rel] = [spelledAsTyped(file.name), spelledAsTyped(file.rel)]
    const byName = (scoreOf(name) ?? -Infinity) + NAME_BONUS
    const byPath = (scoreOf(rel) ?? -Infinity) * PATH_FACTOR
    const score = Math.max(byName, byPath)
    if (score === -Infinity) continue
    const exact = rel === query ? 2 : Number(name === query)
    best.offer({ file, exact, score: score + (recentPaths.has(file.path) ? RECENT_BONUS : 0) })
  }
  return best.kept.map(({ file }) => file)
}

/** The first `limit` items of a stable sort: sorting all at every key would be felt. */
function keepingFirst<Item>(limit: number, compare: (a: Item, b: Item) => number) {
  const kept: Item[] = []
  return {
    kept,
    offer(item: Item): void {
      if (kept.length === limit && compare(item, kept.at(-1)!) >= 0) return
      const at = kept.findIndex(other => compare(item, other) < 0)
      kept.splice(at < 0 ? kept.length : at, 0, item)
      if (kept.length > limit) kept.pop()
    },
  }
}
