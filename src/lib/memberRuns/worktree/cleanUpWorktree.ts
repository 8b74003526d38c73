import { messageOf } from '../../base/errors'
import type { Git } from '../../base/process/git'
import { countCommits, failureText } from './gitFacts'
import { type Inspection, inspectMemberOperateWorktree } from './inspectWorktree'
import { isOperatorState } from './operatorState'
import { inTurn, ownerOf } from './ownership'

export interface CleanupRequest {
  root: string
  worktreePath: string
  branch: string
  baseHead: string
  member: string
  /** A copy for one tick alone. What git ignores there, such as a build, is of no use to anybody. */
  isThrowAway?: boolean
}

type Outcome =
  | { removed: true; reason: 'nothing_produced'; branch_deleted: boolean }
  | { removed: false; reason: 'inspection_failed' | 'work_produced' | 'not_owned' }
  | { removed: false; reason: 'worktree_remove_failed'; error: string }

export type Cleanup = Outcome & { inspection: Inspection }

/** Removes a worktree in which nothing was produced; in any doubt it stays. Only for one that this tick created. */
export async function cleanupMemberOperateWorktree(git: Git, request: CleanupRequest): Promise<Cleanup> {
  const { root, branch, member } = request
  const inspection = await inspectMemberOperateWorktree(git, request)
  if (!inspection.ok) return { removed: false, reason: 'inspection_failed', inspection }
  if (
    inspection.produced ||
    (await holdsLooseCommits(git, request)) ||
    (await holdsIgnoredFiles(git, request))
  )
    return { removed: false, reason: 'work_produced', inspection }
  if ((await ownerOf(git, root, branch)) !== member)
    return { removed: false, reason: 'not_owned', inspection }
  const outcome = await inTurn(git, root, () => remove(git, request)).catch(error =>
    notRemoved(messageOf(error)),
  )
  return { ...outcome, inspection }
}

/** Commits made on a detached HEAD are on no branch, and would go with the worktree. */
const holdsLooseCommits = async (git: Git, { worktreePath, baseHead }: CleanupRequest) =>
  (await countCommits(git, worktreePath, 'HEAD', '--not', baseHead, '--branches', '--remotes')) !== 0

/** Git removes them without a word, and a letter in an ignored folder may be all that the run was for. */
async function holdsIgnoredFiles(git: Git, { worktreePath, isThrowAway }: CleanupRequest): Promise<boolean> {
  if (isThrowAway) return false
  const list = ['ls-files', '--others', '--ignored', '--exclude-standard', '-z']
  const { ok, stdout } = await git.runGit(worktreePath, list)
  return !ok || stdout.split('\0').some(path => path && !isOperatorState(path))
}

async function remove(git: Git, { root, worktreePath, branch, baseHead }: CleanupRequest): Promise<Outcome> {
  const removal = await git.runGit(root, ['worktree', 'remove', '--', worktreePath])
  if (!removal.ok) return notRemoved(failureText(removal, 'worktree remove'))
  const isEmpty = (await countCommits(git, root, `${baseHead}..${branch}`)) === 0
  // The mark goes with its branch. A branch that stays keeps it, or no later tick could resume it.
  const isDeleted = isEmpty && (await git.runGit(root, ['branch', '-D', branch])).ok
  return { removed: true, reason: 'nothing_produced', branch_deleted: isDeleted }
}

const notRemoved = (error: string): Outcome => ({ removed: false, reason: 'worktree_remove_failed', error })
