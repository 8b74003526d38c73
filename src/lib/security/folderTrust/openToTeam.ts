import { homedir } from 'node:os'
import { createFileQueue } from '../../base/files/fileQueue'
import { createGit } from '../../base/process/git'
import { type FolderWish, folderWishes } from './folderWishes'
import { createTrustedFolders } from './trustedFolders'

/** What the folder wants beside having a team. Once the person has started the team, only this needs their word. */
export const isBesideTeam = ({ of }: FolderWish): boolean => of !== 'team'

/** For scripts, where nobody can be asked: whether the engines of a team may work there. */
export async function isOpenToTeam(folder: string): Promise<boolean> {
  const needs = { home: homedir(), git: createGit(() => process.env), ...createFileQueue() }
  const isTrusted = await createTrustedFolders(needs).isTrusted(folder)
  return isTrusted || !(await folderWishes(folder, needs)).some(isBesideTeam)
}
