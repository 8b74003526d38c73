/** How far the shared checkout is from the published branch, so that a person sees when committed work piles up. */
import type { Git } from '../../base/process/git'
import { pluralize } from '../../base/text/pluralize'
import { symbolicRef } from '../worktree/gitFacts'

export interface GitDrift {
  branch: string | null
  local_unpushed_commits: number | null
  commits_behind_origin_main: number | null
  line: string
}

export async function publishedBranch(git: Git, repoRoot: string): Promise<string> {
  const pointer = await symbolicRef(git, repoRoot, 'refs/remotes/origin/HEAD')
  return pointer?.match(/^origin\/(.+)$/)?.[1] ?? 'main'
}

/** By what was last fetched. Never fails: what can't be counted is null. */
export async function inspectMemberLoopGitDrift(
  git: Git,
  repoRoot: string,
  published?: string,
): Promise<GitDrift> {
  const upstream = `origin/${published ?? (await publishedBranch(git, repoRoot))}`
  const [branch, { stdout }] = await Promise.all([
    symbolicRef(git, repoRoot, 'HEAD'),
    git.runGit(repoRoot, ['rev-list', '--left-right', '--count', `HEAD...${upstream}`, '--']),
  ])
  const [unpushed = null, behind = null] = /^(\d+)\s+(\d+)$/.exec(stdout)?.slice(1).map(Number) ?? []
  const local = `${unpushed} local ${unpushed === 1 ? 'commit is' : 'commits are'} unpushed`
  const line =
    behind === null
      ? `Local unpushed commits and commits behind ${upstream} could not be counted.`
      : `${local}; the live checkout is ${pluralize(behind, 'commit')} behind ${upstream}.`
  return { branch, local_unpushed_commits: unpushed, commits_behind_origin_main: behind, line }
}
