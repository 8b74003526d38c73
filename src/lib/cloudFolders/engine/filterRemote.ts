import { lstat } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { unique } from '../../base/lists'
import type { Git } from '../../base/process/git'
import { gitWouldIgnore } from './gitIgnored'
import { inParallel } from './inParallel'
import { amongOrBelow, MAX_FILE_BYTES, type Side, without } from './listing'
import { foldersOf, isSafeCloudRelPath, isSecretName, isSkippedFile } from './names'
import type { Scan } from './scanLocal'

const LOOKS_AT_ONCE = 32

/** Ignores cloud files that this computer would never send. */
export async function filterRemote(root: string, here: Scan, there: Side, git: Git): Promise<Side> {
  const isTooBig = (path: string) => there.files.get(path)!.s > MAX_FILE_BYTES
  const files = without(there.files, path => {
    const name = posix.basename(path)
    return !isSafeCloudRelPath(path) || isSecretName(name) || isSkippedFile(name) || isTooBig(path)
  })
  const isLeftOutHere = amongOrBelow(here.leftOut)
  const unlisted = [...files.keys()].filter(path => !here.files.has(path) && !isLeftOutHere(path))
  // If one path lies beyond a link, git answers for none. The scan hasn't seen the links in ignored folders.
  const folders = here.repos.length > 0 ? unique(unlisted.flatMap(foldersOf)) : []
  const isBeyondLink = amongOrBelow(await linksAmong(root, folders))
  const asked = unlisted.filter(path => !isBeyondLink(path))
  const ignored = await gitWouldIgnore(git, root, here.repos, asked)
  for (const path of unlisted) if (isBeyondLink(path) || ignored.has(path.normalize())) files.delete(path)
  return { files, leftOut: [...there.leftOut, ...[...there.files.keys()].filter(isTooBig)] }
}

async function linksAmong(root: string, folders: string[]): Promise<string[]> {
  const links: string[] = []
  await inParallel(folders, LOOKS_AT_ONCE, async folder => {
    // Most of them are only in the cloud.
    const found = await lstat(join(root, folder)).catch(() => undefined)
    if (found?.isSymbolicLink()) links.push(folder)
  })
  return links
}
