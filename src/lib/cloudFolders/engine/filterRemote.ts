import { posix } from 'node:path'
import type { Git } from '../../base/process/git'
import { gitWouldIgnore } from './gitIgnored'
import { amongOrBelow, MAX_FILE_BYTES, type Side, without } from './listing'
import { isSafeCloudRelPath, isSecretName, isSkippedFile } from './names'
import type { Scan } from './scanLocal'

/** Ignores cloud files that this computer would never send. */
export async function filterRemote(root: string, here: Scan, there: Side, git: Git): Promise<Side> {
  const isTooBig = (path: string) => there.files.get(path)!.s > MAX_FILE_BYTES
  const files = without(there.files, path => {
    const name = posix.basename(path)
    return !isSafeCloudRelPath(path) || isSecretName(name) || isSkippedFile(name) || isTooBig(path)
  })
  // If one path lies beyond a link, git answers for none.
  const isLeftOutHere = amongOrBelow(here.leftOut)
  const unlisted = [...files.keys()].filter(path => !here.files.has(path) && !isLeftOutHere(path))
  const ignored = await gitWouldIgnore(git, root, here.repos, unlisted)
  for (const path of unlisted) if (ignored.has(path.normalize())) files.delete(path)
  return { files, leftOut: [...there.leftOut, ...[...there.files.keys()].filter(isTooBig)] }
}
