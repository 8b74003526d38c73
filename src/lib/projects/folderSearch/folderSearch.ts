/**
 * Suggests folders to open as a project, from a shallow scan of the home folder and from Spotlight. It remembers what it
 * has suggested: a page can add no other folder by its path.
 */
import { resolve } from 'node:path'
import type { FolderSuggestion, Project } from '../../../types'
import { within } from '../../base/async/within'
import type { Machine } from '../../base/machine'
import { folderOf } from '../projectPaths'
import { createFolderDetails } from './folderDetails'
import { createFolderScan } from './folderScan'
import { rankFolders } from './rankFolders'
import { shouldSkipPath } from './shouldSkipPath'
import { spotlightFolders } from './spotlight'

const SCAN_WAIT_MS = 1200
const SPOTLIGHT_WAIT_MS = 700
const CACHED_QUERIES = 50
const LONGEST_QUERY = 80

export interface FolderSearchNeeds {
  home: string
  machine: Pick<Machine, 'platform' | 'program'>
  readProjects: () => Promise<Project[]>
  isSensitivePath?: (path: string) => boolean
  spotlight?: typeof spotlightFolders
  deepRoots?: readonly string[]
}

export type FolderSearchService = ReturnType<typeof createFolderSearchService>

export function createFolderSearchService({
  home,
  machine,
  readProjects,
  isSensitivePath = () => false,
  spotlight = spotlightFolders,
  deepRoots,
}: FolderSearchNeeds) {
  const { platform } = machine
  const scan = createFolderScan(home, platform, deepRoots)
  const details = createFolderDetails(home, platform, isSensitivePath)
  const spotlightCache = new Map<string, string[]>()
  const suggestions = new Set<string>()

  /** Undefined when it takes too long. The lookup goes on, for the next call. */
  async function spotlightWithin(query: string): Promise<string[] | undefined> {
    const key = query.trim().toLowerCase()
    if (key.length < 2) return []
    if (spotlightCache.has(key)) return spotlightCache.get(key)
    const lookup = spotlight(key, home, machine)
      .catch(() => [])
      .then(paths => {
        spotlightCache.set(key, paths)
        if (spotlightCache.size > CACHED_QUERIES) spotlightCache.delete(spotlightCache.keys().next().value!)
        return paths
      })
    return within(SPOTLIGHT_WAIT_MS, lookup)
  }

  return {
    /** While it is `pending`, asking again gives a fuller answer. */
    async search(typed: string): Promise<{ folders: FolderSuggestion[]; pending: boolean }> {
      const query = typed.slice(0, LONGEST_QUERY)
      // A damaged project list doesn't stop the search.
      const projects = (await readProjects().catch(() => [])).flatMap(project => folderOf(project) ?? [])
      const run = scan()
      const [indexed] = await Promise.all([spotlightWithin(query), within(SCAN_WAIT_MS, run.done)])
      const pending = !indexed || !run.complete
      const options = { home, platform, exclude: projects, excludeUnder: projects }

      // Names cost nothing: only the best of them are looked at on the disk.
      const named = [...run.found, ...(indexed ?? [])].map(path => ({ path }))
      const best = rankFolders(query, named, { ...options, limit: query.trim() ? 40 : 200 })
      const seen = await Promise.all(best.map(({ path }) => details(path)))
      const folders = rankFolders(
        query,
        seen.filter(folder => folder !== undefined),
        options,
      )
      for (const { path } of folders) suggestions.add(path)
      return { folders, pending }
    },

    suggested(given: unknown): string | null {
      if (typeof given !== 'string' || !given) return null
      const path = resolve(given)
      return suggestions.has(path) && !shouldSkipPath(path, home, platform) ? path : null
    },
  }
}
