/**
 * The command-line tool keeps a ledger in each workspace, and writes its totals into a file. We only read that file.
 */
import { readdir } from 'node:fs/promises'
import { dirname, join, resolve, sep } from 'node:path'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { type Fields, recordOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { readTextOrEmpty } from '../../projects/ownFiles'

const PROJECTION = join('.nuvro', 'state', 'career_xp.projection.json')
const CAREER_XP_SEARCH_MAX_DEPTH = 6
const CAREER_XP_SEARCH_EXCLUDED_DIRS = new Set([
  '.git',
  'node_modules',
  'dist',
  'build',
  '.next',
  'coverage',
  'tmp',
  'temp',
])

export interface Ledger {
  workspace: string
  /** Null when the file can't be read. */
  projection: Fields | null
}

/**
 * The parent folder, so that neighbouring workspaces are found; but never the whole disk or the folder of all homes.
 */
export function careerXpSearchRoot(root: string, collectionFolder: string, home: string): string {
  const above = dirname(resolve(root))
  const isTooWide = above === dirname(above) || above === dirname(resolve(home))
  return isTooWide || pathIsUnder(resolve(root), collectionFolder) ? resolve(collectionFolder) : above
}

/** In the order of their paths. */
export async function readLedgers(searchRoot: string): Promise<Ledger[]> {
  const files = await discoverCareerXpProjectionFiles(searchRoot)
  return Promise.all(files.map(file => readLedger(resolve(file, '../../..'))))
}

export async function readLedger(workspace: string): Promise<Ledger> {
  const projection = jsonOf(await readTextOrEmpty(join(workspace, PROJECTION)))
  return { workspace, projection: isRecord(projection) ? projection : null }
}

export const verifiedCareerXpProjection = (projection: Fields | null): boolean =>
  projection?.schema === 'nuvro.career_xp_projection.v1' &&
  projection.integrity_status === 'verified' &&
  recordOf(projection.integrity).status === 'verified'

/** Reads one folder at a time, to keep the disk free for others. Ignores links. */
async function discoverCareerXpProjectionFiles(searchRoot: string): Promise<string[]> {
  const files: string[] = []
  const folders = [{ folder: searchRoot, depth: 0 }]
  while (folders.length > 0) {
    const { folder, depth } = folders.pop()!
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      const path = join(folder, entry.name)
      if (entry.isFile() && path.endsWith(sep + PROJECTION)) files.push(path)
      if (
        entry.isDirectory() &&
        depth < CAREER_XP_SEARCH_MAX_DEPTH &&
        !CAREER_XP_SEARCH_EXCLUDED_DIRS.has(entry.name)
      )
        folders.push({ folder: path, depth: depth + 1 })
    }
  }
  return files.sort()
}
