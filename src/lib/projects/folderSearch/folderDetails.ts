import { lstat, realpath, stat } from 'node:fs/promises'
import { dirname, join, sep } from 'node:path'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { pathIsInsideOrSame } from '../protectedFolders'
import type { FolderCandidate } from './rankFolders'
import { shouldSkipPath } from './shouldSkipPath'

const LEVELS_UP = 4

/** Looks at a folder on the disk. Nothing for one that can't be read, is reached through a link, or must not be offered. */
export function createFolderDetails(
  home: string,
  platform: NodeJS.Platform,
  isSensitivePath: (path: string) => boolean,
) {
  let canonicalHome: Promise<string> | undefined

  async function isInsideProject(path: string): Promise<boolean> {
    let folder = dirname(path)
    for (let level = 0; level < LEVELS_UP && folder.startsWith(home + sep); level++) {
      if (await pathExistsAsync(join(folder, '.git'))) return true
      folder = dirname(folder)
    }
    return false
  }

  async function details(path: string): Promise<FolderCandidate | undefined> {
    if (!(await lstat(path)).isDirectory()) return undefined
    canonicalHome ??= realpath(home).catch(() => home)
    const [real, realHome] = await Promise.all([realpath(path), canonicalHome])
    const withoutLinks = join(realHome, path.slice(home.length))
    const isSame =
      pathIsInsideOrSame(real, withoutLinks, platform) && pathIsInsideOrSame(withoutLinks, real, platform)
    if (pathIsInsideOrSame(path, home, platform) && !isSame) return undefined
    const isOffLimits = (form: string) => shouldSkipPath(form, home, platform) || isSensitivePath(form)
    if (isOffLimits(path) || isOffLimits(real) || shouldSkipPath(real, realHome, platform)) return undefined
    const [{ mtimeMs }, isGit, hasNuvro, insideProject] = await Promise.all([
      stat(real),
      pathExistsAsync(join(real, '.git')),
      pathExistsAsync(join(real, 'nuvro')),
      isInsideProject(path),
    ])
    return { path, mtimeMs, isGit, hasNuvro, insideProject }
  }

  return (path: string) => details(path).catch(() => undefined)
}
