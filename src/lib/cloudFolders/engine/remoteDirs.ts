/**
 * Which folder on a cloud computer belongs to which one here. It goes by the name, so that a project meets itself there
 * from every computer of the person. Two folders of this computer never share one: who comes later gets a number.
 */
import { readdir, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { ifMissing } from '../../base/errors'
import { pathExistsAsync, readJsonFields } from '../../base/files/fileProbes'
import { textOf } from '../../base/json/fields'
import { sortedBy } from '../../base/lists'
import type { Binding } from './folderState'
import { cleanRemoteDir } from './names'

export interface Claim {
  root: string
  remoteDir: string
}

/** `claims` are the oldest first. Empty when the folder's name won't work there. */
export function ownRemoteDir(root: string, claims: readonly Claim[], saved = ''): string {
  const isOwn = (remoteDir: string) =>
    (claims.find(claim => claim.remoteDir === remoteDir)?.root ?? root) === root
  // What was agreed there before goes on.
  const before = claims.filter(claim => claim.root === root).map(({ remoteDir }) => remoteDir)
  const known = [saved, ...before.reverse()].find(remoteDir => remoteDir && isOwn(remoteDir))
  if (known) return known
  const named = cleanRemoteDir(`projects/${basename(root)}`)
  let remoteDir = named
  for (let number = 2; !isOwn(remoteDir); number++) remoteDir = `${named}-${number}`
  return remoteDir
}

/** Those of folders that are still here, or are a project's and perhaps on a disk that isn't connected. */
export async function claimsOn(
  stateRoot: string,
  binding: Binding,
  projectRoots: readonly string[],
): Promise<Claim[]> {
  const states = (await readdir(stateRoot).catch(ifMissing)) ?? []
  const claims = await Promise.all(
    states.map(async name => {
      const folder = join(stateRoot, name)
      const { businessId, workspaceId, ...claim } = await readJsonFields(join(folder, 'folder.json'))
      const [root, remoteDir] = [textOf(claim.root), textOf(claim.remoteDir)]
      const isThere = root && (projectRoots.includes(root) || (await pathExistsAsync(root)))
      if (!isThere || businessId !== binding.businessId || workspaceId !== binding.workspaceId) return []
      return { root, remoteDir, since: (await stat(folder)).birthtimeMs }
    }),
  )
  return sortedBy(claims.flat(), ({ since }) => since)
}
