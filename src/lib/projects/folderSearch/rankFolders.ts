/** Which folders are worth showing for what the person has typed. Nothing here looks at the disk. */
import { basename, dirname, resolve, sep } from 'node:path'
import type { FolderSuggestion } from '../../../types'
import { DAY_MS } from '../../base/durations'
import { spelledAsTyped } from '../../base/text/spelledAsTyped'
import { shouldSkipPath } from './shouldSkipPath'

const MAX_RESULTS = 12
/** For a query that only a folder further up matches. */
const WEAK_SCORE = 8

// biome-ignore format: a list of words
const PROJECT_INTERNAL_NAMES = [
  'nuvro', 'src', 'lib', 'docs', 'team', 'examples', 'test', 'tests', 'scripts', 'public', 'assets', 'components', 'app',
  'bin', 'config', 'features', 'logs',
]

/** All but its path is known only after a look at the disk. */
export interface FolderCandidate {
  path: string
  isGit?: boolean
  hasNuvro?: boolean
  mtimeMs?: number
  /** A folder above it is a git repository. */
  insideProject?: boolean
}

export interface RankOptions {
  platform: NodeJS.Platform
  home?: string
  now?: number
  exclude?: readonly string[]
  excludeUnder?: readonly string[]
  limit?: number
}

export function rankFolders(
  query: string,
  candidates: readonly FolderCandidate[],
  { platform, home, now = Date.now(), exclude = [], excludeUnder = [], limit = MAX_RESULTS }: RankOptions,
): FolderSuggestion[] {
  const taken = new Set(exclude)
  const wanted = spelledAsTyped(query.trim())
  const rows: { folder: FolderSuggestion; score: number }[] = []
  for (const candidate of candidates) {
    const path = resolve(candidate.path)
    const name = basename(path)
    const match = scoreName(name, query) || (spelledAsTyped(path).includes(wanted) ? WEAK_SCORE : 0)
    if (!match || taken.has(path) || excludeUnder.some(root => path.startsWith(root + sep))) continue
    if (shouldSkipPath(path, home, platform)) continue
    taken.add(path)
    const { isGit = false, hasNuvro = false, mtimeMs = 0 } = candidate
    rows.push({
      folder: { path, name, parent: displayPath(dirname(path), home), isGit, hasNuvro, mtimeMs },
      score: match + meritOf(candidate, now) - depthCost(path, home),
    })
  }
  return rows
    .sort(
      (one, other) =>
        other.score - one.score ||
        other.folder.mtimeMs - one.folder.mtimeMs ||
        one.folder.name.localeCompare(other.folder.name),
    )
    .slice(0, Math.max(1, limit))
    .map(({ folder }) => folder)
}

/** From 100 for the very name down to 0 for no match. */
export function scoreName(folderName: string, query: string): number {
  const name = spelledAsTyped(folderName)
  const wanted = spelledAsTyped(query.trim())
  if (!wanted) return 1
  if (name === wanted) return 100
  const at = name.indexOf(wanted)
  if (at === 0) return 80 - Math.min(20, name.length - wanted.length)
  if (at > 0) return ('-_. '.includes(name[at - 1]!) ? 60 : 45) - Math.min(15, at)
  let end = 0
  for (const character of wanted) {
    const found = name.indexOf(character, end)
    if (found < 0) return 0
    end = found + character.length
  }
  return Math.max(5, 30 - (end - wanted.length))
}

export const displayPath = (path: string, home?: string): string =>
  home && (path + sep).startsWith(home + sep) ? `~${path.slice(home.length)}` : path

/** How much a folder looks like a project that is being worked on. */
function meritOf({ path, isGit, hasNuvro, insideProject, mtimeMs }: FolderCandidate, now: number): number {
  const days = mtimeMs ? (now - mtimeMs) / DAY_MS : 365
  const points: [applies: unknown, points: number][] = [
    [isGit, 6],
    [hasNuvro, 8],
    [!isGit && PROJECT_INTERNAL_NAMES.includes(basename(path).toLowerCase()), -40],
    [!isGit && insideProject, -60],
    [days < 7, 3],
    [days < 30, 3],
  ]
  return points.reduce((sum, [applies, worth]) => (applies ? sum + worth : sum), 0)
}

/** Three levels below home cost nothing. */
function depthCost(path: string, home = ''): number {
  const depthOf = (folder: string) => folder.split(sep).filter(Boolean).length
  return Math.min(18, 3 * Math.max(0, depthOf(path) - depthOf(home) - 3))
}
