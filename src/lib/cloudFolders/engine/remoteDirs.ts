/**
 * Which folder on a cloud computer belongs to which one here. It depends on the name, so that a project uses the same
 * one from all of the person's computers. Two folders of this computer never share one: the later gets a number.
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

/** Expects the oldest claim first. Empty if the folder's name isn't possible there. */
export function ownRemoteDir(root: string, claims: readonly Claim[], saved = ''): string {
  const isOwn = (remoteDir: string) =>
    (claims.find(claim => claim.remoteDir === remoteDir)?.root ?? root) === root
  // Keeps the folder that was used before.
  const before = claims.filter(claim => claim.root === root).map(({ remoteDir }) => remoteDir)
  const known = [saved, ...before.reverse()].find(remoteDir => remoteDir && isOwn(remoteDir))
  if (known) return known
  const named = cleanRemoteDir(`projects/${basename(root)}`)
  let remoteDir = named
  for (let number = 2; !isOwn(remoteDir); number++) remoteDir = `${named}-${number}`
  return remoteDir
}

/** The claims of folders that still exist, or that belong to a project whose disk may not be connected. */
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
