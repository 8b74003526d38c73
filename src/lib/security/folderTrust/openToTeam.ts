import { type FolderWish, folderWishes, type WishesNeeds } from './folderWishes'
import { createTrustedFolders, type TrustedFoldersNeeds } from './trustedFolders'

/** What the folder wants beside having a team. Once the person has started the team, only this needs their word. */
export const isBesideTeam = ({ of }: FolderWish): boolean => of !== 'team'

/** For scripts, where nobody can be asked: whether the engines of a team may work there. */
export async function isOpenToTeam(
  folder: string,
  needs: TrustedFoldersNeeds & WishesNeeds,
): Promise<boolean> {
  const isTrusted = await createTrustedFolders(needs).isTrusted(folder)
  return isTrusted || !(await folderWishes(folder, needs)).some(isBesideTeam)
}
