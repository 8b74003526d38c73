/**
 * An engine never works in the project's shared checkout. Each member has one worktree on a branch of its own, which the
 * next tick resumes as it stands, so that unfinished work is never lost. Only commits travel into it.
 */
import { lstat, mkdir } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { messageOf } from '../../base/errors'
import { realPathOf } from '../../base/files/fileProbes'
import { recordOf, textOf } from '../../base/json/fields'
import type { Git } from '../../base/process/git'
import { catchUp } from './catchUp'
import { failureText, outermostCheckout, projectPrefix, refHead } from './gitFacts'
import type { IsolationFailureCode } from './isolationFailure'
import { syncOperatorStateFiles } from './operatorState'
import { listWorktrees, settleOwnCheckouts } from './ownCheckouts'
import { inTurn, MEMBER_BRANCH_PREFIX, ownerKey, ownerOf, slugify } from './ownership'
import { resolveBase, type WorktreeBase } from './resolveBase'
import { isCheckedOut, isHalfCheckedOut, rebaseHeldBranch, type WorktreeEntry } from './worktreeList'

export interface WorktreeRequest {
  /** The shared checkout. */
  root: string
  member: string
  /** The `execution_worktree` of the previous receipt. */
  previous?: unknown
  /** A copy for this tick alone, on a new branch. */
  fresh?: boolean
}

export interface IsolatedWorktree {
  path: string
  /** The project's folder in it. */
  project_path: string
  branch: string
  base: string
  base_head: string
  base_source: WorktreeBase['source']
  remote: string | null
  fetch: WorktreeBase['fetch']
  /** This tick added it, and only then may it clean it up. */
  created: boolean
  reused: boolean
  resumed_branch?: true
  /** Of the base, which the member's branch still lacks. */
  newer_commits: number
  primary_root: string
  source_root: string
  operator_state_synced: string[]
}

type IsolationFailure = Partial<IsolatedWorktree> & {
  ok: false
  isolated: boolean
  code: IsolationFailureCode
  error: string
}

export type Isolation = (IsolatedWorktree & { ok: true; isolated: true }) | IsolationFailure

/** Never fails: what went wrong is in the answer. */
export async function prepareMemberOperateWorktree(git: Git, request: WorktreeRequest): Promise<Isolation> {
  const root = resolve(request.root)
  const inside = await git.runGit(root, ['rev-parse', '--is-inside-work-tree'])
  if (inside.stdout !== 'true')
    return failure('not_a_git_repo', inside.stderr || inside.error || 'source is not inside a git work tree')

  const prefix = await projectPrefix(git, root)
  const { ref, head, source, remote, fetch } = await resolveBase(git, root, prefix)
  if (!ref || !head) {
    const error = 'no remote default branch and no local HEAD commit to cut a worktree from'
    return { ...failure('no_base_ref', error), remote, fetch }
  }

  const origin = { base: ref, base_head: head, base_source: source, remote, fetch, source_root: root }
  const checkout = await inTurn(git, root, () => checkOut(git, { ...request, root }, { ref, head })).catch(
    error => failure('worktree_add_failed', messageOf(error)),
  )
  if (!checkout.ok) return { ...origin, ...checkout }

  const project_path = resolve(checkout.path, prefix)
  // A branch that is older than the project has no such folder.
  await mkdir(project_path, { recursive: true })
  const { synced, error } = await syncOperatorStateFiles(git, root, project_path)
  const worktree = {
    ...origin,
    ...checkout,
    project_path,
    isolated: true,
    operator_state_synced: synced,
  } as const
  return error ? { ...worktree, ok: false, code: 'operator_policy_sync_failed', error } : worktree
}

type Checkout = Pick<
  IsolatedWorktree,
  'path' | 'branch' | 'created' | 'reused' | 'resumed_branch' | 'newer_commits' | 'primary_root'
>

async function checkOut(
  git: Git,
  { root, member, previous, fresh }: WorktreeRequest,
  base: { ref: string; head: string },
): Promise<(Checkout & { ok: true }) | IsolationFailure> {
  const listed = await listWorktrees(git, root)
  const own = (await git.runGit(root, ['rev-parse', '--show-toplevel'])).stdout || root
  // For a submodule, git lists its store instead of its checkout.
  const around = await outermostCheckout(git, root)
  const primary = around ? own : (listed[0]?.path ?? own)
  const name = fresh ? withTime(slugify(member)) : slugify(member)
  const branch = MEMBER_BRANCH_PREFIX + name
  const isOwned = (await ownerOf(git, root, branch)) === member
  const ready = { ok: true, branch, primary_root: primary } as const
  const usual = join(
    dirname(around ?? primary),
    '.agent-worktrees',
    basename(primary),
    fresh ? name : `${name}-operate`,
  )

  const { entries, isCopy } = isOwned
    ? await settleOwnCheckouts(git, root, listed, { branch, usual })
    : { entries: listed, isCopy: false }
  const saved = fresh ? undefined : await savedCheckout(entries, branch, previous)
  if (saved) {
    const [real, ...shared] = await Promise.all([saved.path, root, primary].map(realPathOf))
    if (saved.branch !== branch || !isOwned || shared.some(path => path === real))
      return failure('worktree_not_owned', 'refusing to reuse a checkout not owned by this member runtime')
    if (!(await isHalfCheckedOut(saved.path))) {
      const newer_commits = await catchUp(git, saved.path, branch, base.head)
      return { ...ready, path: saved.path, created: false, reused: true, newer_commits }
    }
    // No engine has worked there, and one that did would commit the missing files as deleted.
    await git.runGit(root, ['worktree', 'remove', '--force', '--force', '--', saved.path])
  }

  // The git that was adding a half checkout may still run, and clears its folder when it fails.
  const path = saved || (await lstat(usual).catch(() => null)) ? withTime(usual) : usual
  const isResumed = await hasBranch(git, root, branch)
  if (isResumed && !isOwned)
    return failure('branch_not_owned', 'refusing to reuse an unrelated existing branch')

  // The project may lie in a folder that only the person can read; git would let everybody read its copy.
  await mkdir(dirname(path), { recursive: true, mode: 0o700 }).catch(() => {})
  const added = isResumed
    ? await git.runGit(root, ['worktree', 'add', ...(isCopy ? ['--force'] : []), path, branch])
    : await addOnNewBranch(git, root, { member, branch, path, baseRef: base.ref })
  // Git also answers for the repository's hook, which runs when the checkout is there.
  if (!added.ok && !(await isCheckedOut(path)))
    return { ...failure('worktree_add_failed', failureText(added, 'worktree add')), path, branch }
  const created = { ...ready, path, created: true, reused: false }
  if (!isResumed) return { ...created, newer_commits: 0 }
  return { ...created, resumed_branch: true, newer_commits: await catchUp(git, path, branch, base.head) }
}

async function savedCheckout(entries: WorktreeEntry[], branch: string, previous: unknown) {
  const checkouts = await Promise.all(
    entries.map(async entry => ({ ...entry, branch: entry.branch ?? (await rebaseHeldBranch(entry.path)) })),
  )
  const last = { path: textOf(recordOf(previous).path), branch: textOf(recordOf(previous).branch) }
  const isLast = (entry: WorktreeEntry) =>
    last.path !== '' &&
    resolve(entry.path) === resolve(last.path) &&
    (!last.branch || entry.branch === last.branch)
  return checkouts.find(entry => entry.branch === branch) ?? checkouts.find(isLast)
}

/** The mark comes first: a tick killed in between must not leave a branch that every later tick refuses. */
async function addOnNewBranch(
  git: Git,
  root: string,
  { member, branch, path, baseRef }: Record<'member' | 'branch' | 'path' | 'baseRef', string>,
) {
  const marked = await git.runGit(root, ['config', ownerKey(branch), member])
  if (!marked.ok) return marked
  const added = await git.runGit(root, ['worktree', 'add', '-b', branch, '--', path, baseRef])
  if (!added.ok && !(await hasBranch(git, root, branch)))
    await git.runGit(root, ['config', '--unset', ownerKey(branch)])
  return added
}

const hasBranch = async (git: Git, root: string, branch: string) =>
  (await refHead(git, root, `refs/heads/${branch}`)) !== null

const failure = (code: IsolationFailureCode, error: string): IsolationFailure => ({
  ok: false,
  isolated: false,
  code,
  error,
})

const withTime = (name: string) => `${name}-${Date.now().toString(36)}`
