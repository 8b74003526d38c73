import { basename, resolve, sep } from 'node:path'
import { pathIsInsideOrSame, protectedProjectFolderForPath } from '../protectedFolders'

/** Besides hidden ones, such as `.git` and `.cache`. */
// biome-ignore format: a list of words
const SKIPPED_NAMES = [
  'node_modules', 'Library', 'Applications', 'DerivedData', 'Pods', 'build', 'dist', 'venv', '__pycache__', 'vendor',
  'target', 'coverage', 'Caches', 'Backups.backupdb',
]
const SKIPPED_IN_ANY_CASE = SKIPPED_NAMES.map(name => name.toLowerCase())

/** Folders that are files to the person. */
// biome-ignore format: a list of words
const PACKAGE_SUFFIXES = [
  '.app', '.xcodeproj', '.xcworkspace', '.photoslibrary', '.framework', '.bundle', '.playground', '.imovielibrary',
]

/** Whether a folder is never to be suggested. Decided by its letters: a look at a protected folder would raise a prompt. */
export function shouldSkipPath(given: string, home: string | undefined, platform: NodeJS.Platform): boolean {
  const path = resolve(given)
  if (!basename(path)) return true
  if (home && protectedProjectFolderForPath(path, home, platform)) return true
  const below = home && pathIsInsideOrSame(path, home, platform) ? path.slice(resolve(home).length) : path
  const ignoresCase = platform === 'darwin' || platform === 'win32'
  const names = (ignoresCase ? below.toLowerCase() : below).split(sep).filter(Boolean)
  const skipped = ignoresCase ? SKIPPED_IN_ANY_CASE : SKIPPED_NAMES
  const isUnwanted = (name: string) =>
    name.startsWith('.') || skipped.includes(name) || PACKAGE_SUFFIXES.some(suffix => name.endsWith(suffix))
  const isHome = names.length === 0
  return isHome || names.some(isUnwanted) || names.slice(0, -1).includes('nuvro')
}
