/**
 * The folders that are moved and deleted. A project may come from anybody, so a link at any level is refused: it could
 * lead a deletion out of the project. The folders need not exist.
 */
import { lstat, realpath } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifMissing } from '../../base/errors'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { isArchiveId, isLifecycleSlug } from '../identity'
import { teamFolder } from '../memberFiles'

const INVALID_IDENTITY = 'Invalid member identity'
const MEMBER_IS_LINK = 'Member folder must not be a link'

export async function safeMemberFolder(root: string, slug: unknown): Promise<string> {
  if (!isLifecycleSlug(slug)) throw new Error(INVALID_IDENTITY)
  return unlessLink(join(await safeTeamFolder(root), slug), MEMBER_IS_LINK)
}

export async function safeArchivedFolder(root: string, archiveId: unknown): Promise<string> {
  if (!isArchiveId(archiveId)) throw new Error(INVALID_IDENTITY)
  return unlessLink(join(await safeArchive(root), archiveId), MEMBER_IS_LINK)
}

export const safeArchive = async (root: string): Promise<string> =>
  unlessLink(join(await safeTeamFolder(root), '_archived'), 'Archive folder must not be a link')

export async function safeTeamFolder(root: string): Promise<string> {
  const team = teamFolder(root)
  await unlessLink(dirname(team), 'Nuvro folder must not be a link')
  const real = await realpath(team).catch(ifMissing)
  if (real && !pathIsUnder(real, await realpath(root)))
    throw new Error('Member folder is outside the workspace')
  return unlessLink(team, 'Team folder must not be a link')
}

export async function unlessLink(path: string, refusal: string): Promise<string> {
  if ((await lstat(path).catch(ifMissing))?.isSymbolicLink()) throw new Error(refusal)
  return path
}
