import { realpath } from 'node:fs/promises'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import type { Git } from '../../base/process/git'
import { isInRepository } from '../../base/process/repositoryPrograms'
import { MEMBER_BRANCH_PREFIX, ownerOf, slugify } from './ownership'
import { parseWorktreeList } from './worktreeList'

/** A slow repository makes the answer no; it doesn't hang a read. */
const BRIEFLY = { timeoutMs: 3000 }

/** Whether a path really lies in the worktree of a member of one of these projects. It grants reading, never writing. */
export async function isOwnedMemberWorktreePath(
  git: Git,
  filePath: string,
  projectRoots: string[],
): Promise<boolean> {
  const file = await realpath(filePath).catch(() => null)
  if (!file || !(await isInRepository(file))) return false
  for (const root of projectRoots) {
    const list = await git.runGit(root, ['worktree', 'list', '--porcelain', '-z'], BRIEFLY)
    for (const { path, branch } of list.ok ? parseWorktreeList(list.stdout, '\0') : []) {
      if (!branch?.startsWith(MEMBER_BRANCH_PREFIX)) continue
      const checkout = await realpath(path).catch(() => null)
      if (!checkout || !pathIsUnder(file, checkout)) continue
      const owner = await ownerOf(git, root, branch, BRIEFLY)
      if (owner && [owner, slugify(owner)].includes(branch.slice(MEMBER_BRANCH_PREFIX.length))) return true
    }
  }
  return false
}
