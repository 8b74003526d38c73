/**
 * A checkout and its repository know each other by their paths, and people move and copy their projects. Only the
 * member's own checkouts are looked at: another that isn't there may lie on a disk that isn't connected now, and would
 * lose its place and all that is staged there.
 */
import { join, resolve } from 'node:path'
import { pathExistsAsync, realPathOf } from '../../base/files/fileProbes'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import type { Git } from '../../base/process/git'
import { gitFolderOf, parseWorktreeList, type WorktreeEntry } from './worktreeList'

interface OwnPlace {
  branch: string
  /** Where its checkout lies unless something was in the way. */
  usual: string
}

/** Answers the mended list. `isCopy`: the branch's listed checkout belongs to the original project. */
export async function settleOwnCheckouts(git: Git, root: string, listed: WorktreeEntry[], own: OwnPlace) {
  const store = await realPathOf(resolve(root, await git.gitOutput(root, ['rev-parse', '--git-common-dir'])))
  const isOwn = (entry: WorktreeEntry) => entry.branch === own.branch || entry.path === own.usual
  const linksOf = (entries: WorktreeEntry[]) =>
    Promise.all(
      entries.map(async entry => ({ entry, link: isOwn(entry) ? await linkOf(entry, store) : 'here' })),
    )

  let links = await linksOf(listed)
  const cameAlong =
    links.some(({ link }) => link === 'gone') && (await pathExistsAsync(join(own.usual, '.git')))
  if (cameAlong || links.some(({ link }) => link === 'broken')) {
    await git.runGit(root, ['worktree', 'repair', ...(cameAlong ? [own.usual] : [])])
    links = await linksOf(await listWorktrees(git, root))
  }
  // Git holds the branch for it until it is told to forget it.
  for (const { entry, link } of links)
    if (link === 'gone')
      await git.runGit(root, ['worktree', 'remove', '--force', '--force', '--', entry.path])
  return {
    entries: links.filter(({ link }) => link === 'here' || link === 'broken').map(({ entry }) => entry),
    isCopy: links.some(({ link }) => link === 'elsewhere'),
  }
}

export const listWorktrees = async (git: Git, root: string): Promise<WorktreeEntry[]> =>
  parseWorktreeList((await git.runGit(root, ['worktree', 'list', '--porcelain'])).stdout)

/** Where a listed checkout says that it belongs. */
async function linkOf({ path }: WorktreeEntry, store: string) {
  if (!(await pathExistsAsync(path))) return 'gone'
  const gitFolder = await gitFolderOf(path)
  if (!gitFolder) return 'here'
  if (!(await pathExistsAsync(gitFolder))) return 'broken'
  return pathIsUnder(await realPathOf(gitFolder), store) ? 'here' : 'elsewhere'
}
