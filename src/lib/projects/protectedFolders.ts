/**
 * The folders of the home folder that macOS guards. Whatever reads there for the first time raises the system's own
 * question, so nothing here looks at the disk.
 */
import { join, resolve } from 'node:path'
import type { PermissionMomentPayload } from '../../types'
import { pathInsideRoot } from './projectPaths'

export type ProtectedFolder = PermissionMomentPayload['folder']

export const PROTECTED_PROJECT_FOLDER_NAMES: readonly [label: ProtectedFolder, folder: string][] = [
  ['Desktop', 'Desktop'],
  ['Documents', 'Documents'],
  ['Downloads', 'Downloads'],
  ['iCloud Drive', 'Library/Mobile Documents'],
]

/** The name of the protected folder that a path is or lies in. */
export function protectedProjectFolderForPath(
  path: string,
  home: string,
  platform: NodeJS.Platform,
): ProtectedFolder | null {
  const row = PROTECTED_PROJECT_FOLDER_NAMES.find(([, folder]) =>
    pathIsInsideOrSame(path, join(home, folder), platform),
  )
  return row?.[0] ?? null
}

/** Why launchd's programs can't work with one of these paths, in a sentence for the person. Empty when they can. */
export function backgroundWorkNote(paths: string[], home: string, platform: NodeJS.Platform): string {
  const others = { 'other disks': '/Volumes', 'cloud drives': join(home, 'Library/CloudStorage') }
  const closedPartOf = (path: string) =>
    protectedProjectFolderForPath(path, home, platform) ??
    Object.entries(others).find(([, folder]) => pathIsInsideOrSame(path, folder, platform))?.[0]
  const closed = paths.map(closedPartOf).find(Boolean)
  if (platform !== 'darwin' || !closed) return ''
  return `macOS keeps background work out of ${closed}. Give "node" Full Disk Access in System Settings, or move the project.`
}

export function pathIsInsideOrSame(path: string, folder: string, platform: NodeJS.Platform): boolean {
  const ignoresCase = platform === 'darwin' || platform === 'win32'
  const spelled = (given: string) => (ignoresCase ? resolve(given).toLowerCase() : resolve(given))
  return pathInsideRoot(spelled(path), spelled(folder))
}
