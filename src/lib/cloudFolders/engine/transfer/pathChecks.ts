/** Names and archives come from another computer. Whatever they say, nothing outside the folder is read or written. */
import { lstat, mkdir, realpath } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifMissing } from '../../../base/errors'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { isSafeCloudRelPath } from '../names'

interface Download {
  /** Both are real paths. */
  root: string
  stage: string
  path: string
  destination: string
}

/** Answers where a downloaded file lies and where it goes, with the folder for it made. */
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

/** Whether a path, with its links followed, is the folder or lies in it. */
export const leadsInto = async (realFolder: string, path: string): Promise<boolean> =>
  pathIsUnder(await realpath(path), realFolder)

/** The owner may read and write; nothing that we write can be run. */
export const plainMode = (mode: number): number => (mode & 0o644) | 0o600

const isLink = async (path: string) => (await lstat(path).catch(ifMissing))?.isSymbolicLink()
