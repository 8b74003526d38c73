/** A branch is a member's only when git's configuration marks it so. Its name alone proves nothing. */
import { resolve } from 'node:path'
import { holderHasDied, withLock } from '../../base/files/lock'
import type { Git, GitOptions } from '../../base/process/git'
import { slugPart } from '../../members/identity'

export const MEMBER_OPERATE_WORKTREE_OWNER_KEY = 'nuvro-member-operate'
export const MEMBER_BRANCH_PREFIX = 'codex/member-operate/'

const TURN_WAIT_MS = 120_000
/** Matters only when a dead holder's id has gone to another process. */
const TURN_STALE_MS = 600_000

/** A member's slug as its branch and folder have it. The mark keeps the slug as it is. */
export const slugify = (member: string): string => slugPart(member, Number.POSITIVE_INFINITY) || 'member'

export const ownerKey = (branch: string): string => `branch.${branch}.${MEMBER_OPERATE_WORKTREE_OWNER_KEY}`

export async function ownerOf(
  git: Git,
  root: string,
  branch: string,
  options?: GitOptions,
): Promise<string | null> {
  const { ok, stdout } = await git.runGit(root, ['config', '--get', ownerKey(branch)], options)
  return (ok && stdout.trim()) || null
}

/**
 * Two checkouts of one repository may both be projects here. They share the member's branch and worktree, so who works
 * there holds this file. Null without a repository.
 */
export async function checkoutLockPath(git: Git, root: string, member: string): Promise<string | null> {
  const { ok, stdout } = await git.runGit(root, ['rev-parse', '--git-common-dir'])
  return ok ? resolve(root, stdout, `${MEMBER_OPERATE_WORKTREE_OWNER_KEY}-${slugify(member)}.lock`) : null
}

/**
 * Lets the members of one repository add and remove their worktrees in turn. Git doesn't wait for its configuration's
 * lock, so of two that write a mark at the same moment one would fail. Fails when the turn doesn't come.
 */
export async function inTurn<Value>(git: Git, root: string, work: () => Promise<Value>): Promise<Value> {
  const gitFolder = await git.gitOutput(root, ['rev-parse', '--git-common-dir'])
  const turn = await withLock(
    resolve(root, gitFolder, `${MEMBER_OPERATE_WORKTREE_OWNER_KEY}.lock`),
    { isStale: holder => holderHasDied(holder) || holder.ageMs > TURN_STALE_MS, waitMs: TURN_WAIT_MS },
    work,
  )
  if (!turn.acquired) throw new Error('another member is still changing its worktree')
  return turn.value
}
