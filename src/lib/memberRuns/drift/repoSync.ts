/** Landing what a loop committed in the shared checkout. People and members keep writing there all the while. */
import type { Git, GitResult } from '../../base/process/git'
import { failureText, refHead } from '../worktree/gitFacts'
import { type GitDrift, inspectMemberLoopGitDrift, publishedBranch } from './gitDrift'

export const MEMBER_LOOP_SYNC_HOLD_REASON =
  'local commits are waiting: shared branch moved and the merge needs a human'

type SyncStep = 'inspect' | 'fetch' | 'rebase' | 'push'

export interface RepoSync {
  attempted: boolean
  landed: boolean
  held: boolean
  hold_reason: string | null
  failed_step?: SyncStep
  detail?: string
  skipped?: 'isolated_execution'
  drift: GitDrift
}

const NOTHING_DONE = { attempted: false, landed: false, held: false, hold_reason: null }

/** A tick's own `repo_sync`: it works in its worktree and lands nothing. */
export const isolatedRepoSync = async (git: Git, repoRoot: string): Promise<RepoSync> => ({
  ...NOTHING_DONE,
  skipped: 'isolated_execution',
  drift: await inspectMemberLoopGitDrift(git, repoRoot),
})

/** Pushes the published branch when that is safe; else holds, and leaves the checkout as it was. Never fails. */
export async function syncMemberLoopMain(git: Git, repoRoot: string): Promise<RepoSync> {
  const published = await publishedBranch(git, repoRoot)
  const run = (...args: string[]) => git.runGit(repoRoot, args)
  const measure = () => inspectMemberLoopGitDrift(git, repoRoot, published)
  const hold = async (step: SyncStep, why: GitResult | string): Promise<RepoSync> => ({
    attempted: true,
    landed: false,
    held: true,
    hold_reason: MEMBER_LOOP_SYNC_HOLD_REASON,
    failed_step: step,
    detail: typeof why === 'string' ? why : failureText(why, step),
    drift: await measure(),
  })

  const before = await measure()
  if (before.branch !== published || !before.local_unpushed_commits) return { ...NOTHING_DONE, drift: before }

  const status = await run('status', '--porcelain')
  if (!status.ok) return hold('inspect', status)
  const fetched = await run('fetch', 'origin')
  if (!fetched.ok) return hold('fetch', fetched)
  const drift = await measure()
  if (drift.local_unpushed_commits === 0) return { ...NOTHING_DONE, attempted: true, drift }
  const isClean = status.stdout === ''
  if (!isClean && drift.commits_behind_origin_main)
    return hold('rebase', 'uncommitted files prevent a safe rebase')

  // Read after the fetch, during which somebody may have committed.
  const start = await run('rev-parse', 'HEAD')
  if (!start.ok) return hold('inspect', start)
  const rebased = isClean ? await run('rebase', '--no-autostash', `origin/${published}`) : null
  if (rebased && !rebased.ok) {
    await run('rebase', '--abort')
    return hold('rebase', rebased)
  }

  const offered = await refHead(git, repoRoot, 'HEAD')
  const pushed = await run('push', 'origin', `refs/heads/${published}`)
  if (pushed.ok) return { ...NOTHING_DONE, attempted: true, landed: true, drift: await measure() }
  // What was edited or committed during the push must survive, even where the rebase then has to stay.
  if (offered !== start.stdout && offered === (await refHead(git, repoRoot, 'HEAD')))
    await run('reset', '--keep', start.stdout)
  return hold('push', pushed)
}
