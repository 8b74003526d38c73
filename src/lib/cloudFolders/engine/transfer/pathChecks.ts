/**
 * Names and archives come from another computer. Whatever they contain, nothing outside the folder is read or written.
 */
import { lstat, mkdir, realpath } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifMissing } from '../../../base/errors'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { isSafeCloudRelPath } from '../names'

interface Download {
  /** Both are paths without links. */
  root: string
  stage: string
  path: string
  destination: string
}

/** Returns the downloaded file's path and its destination, whose folder it creates. */
export async function checkDownload({ root, stage, path, destination }: Download) {
  const demand = (holds: boolean | undefined, otherwise: string) => {
    if (!holds) throw new Error(`${otherwise}: ${path}`)
  }
  const staged = join(stage, path)
  const target = join(root, destination)
  demand(isSafeCloudRelPath(path) && isSafeCloudRelPath(destination), 'Unsafe name from the cloud')
  demand(pathIsUnder(staged, stage), 'Unsafe staged path from the cloud')
  demand((await lstat(staged).catch(ifMissing))?.isFile(), 'Unsafe non-file entry from the cloud')
  demand(await leadsInto(stage, staged), 'Unsafe symlinked entry from the cloud')
  demand(pathIsUnder(target, root), 'Unsafe name from the cloud')

  let nearest = target
  while (!(await realpath(nearest).catch(ifMissing))) {
    demand(!(await isLink(nearest)), 'Unsafe dangling symlink target from the cloud')
    nearest = dirname(nearest)
    demand(nearest !== dirname(nearest), 'Unsafe target path from the cloud')
  }
  demand(await leadsInto(root, nearest), 'Unsafe target symlink from the cloud')
  demand(!(await isLink(target)), 'Unsafe symlink target on disk')
  await mkdir(dirname(target), { recursive: true })
  demand(await leadsInto(root, dirname(target)), 'Unsafe target directory from the cloud')
  return { staged, target }
}

/** Whether a path leads into the folder, or is the folder, after following links. */
export const leadsInto = async (realFolder: string, path: string): Promise<boolean> =>
  pathIsUnder(await realpath(path), realFolder)

/** The owner can read and write; files that we write are never executable. */
export const plainMode = (mode: number): number => (mode & 0o644) | 0o600

const isLink = async (path: string) => (await lstat(path).catch(ifMissing))?.isSymbolicLink()
