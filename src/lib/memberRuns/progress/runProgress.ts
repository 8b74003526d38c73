/**
 * Whether a run really changed something, judged from git alone. A head that moved proves nothing: notes, merges and
 * rebases move it too. What counts is a commit of the run's own, outside the member's notes, that the head still carries.
 * Evidence that can't be read is never progress.
 */
import type { Git } from '../../base/process/git'
import { projectPrefix } from '../worktree/gitFacts'
import {
  changedPaths,
  type OwnChange,
  ownContributionTree,
  type RunHeads,
  retainedPaths,
  type Scratch,
  withScratch,
} from './contribution'
import { entriesSince, type RunSnapshot, readHeadReflog } from './headReflog'
import { isMemberNotePath, withoutPrefix } from './routinePaths'

const OWN_COMMIT = /^(commit( \((amend|initial)\))?|revert):/
const MAX_LISTED_PATHS = 20

export interface CommitRow {
  sha: string
  kind: 'note_only' | 'unattributed' | 'real' | 'discarded'
  /** How many it changed, notes included. */
  paths: number
  /** Those that the head still carries. */
  real_paths: string[]
}

type UnavailableReason =
  | 'no_pre_run_git_snapshot'
  | 'git_unreadable'
  | 'reflog_discontinuous'
  | 'git_diff_failed'
  | 'own_commit_without_parent'
  | 'git_tree_failed'

export type RunProgress =
  | {
      ok: true
      evidence: 'git'
      reason: null
      head_before: string
      head_after: string
      real_change: boolean
      attribution: 'own_commits_not_replayable' | null
      commits: CommitRow[]
    }
  | { ok: false; evidence: 'unavailable'; reason: UnavailableReason; real_change: false; commits: [] }

export interface ProgressRequest {
  worktreePath: string
  /** The project's folder in it, where the member's notes lie. */
  projectPath?: string
  member: string
  before?: RunSnapshot | null
}

/** Asked after the engine has ended. Fails only when no scratch folder can be made. */
export async function classifyRunProgress(git: Git, request: ProgressRequest): Promise<RunProgress> {
  const { worktreePath, projectPath = worktreePath, member, before } = request
  if (!before?.ok) return unavailable('no_pre_run_git_snapshot')
  const log = await readHeadReflog(git, worktreePath)
  if (!log) return unavailable('git_unreadable')
  const entries = entriesSince(before, log)
  if (!entries) return unavailable('reflog_discontinuous')

  const prefix = await projectPrefix(git, projectPath)
  return withScratch(git, worktreePath, async scratch => {
    const commits: OwnCommit[] = []
    const changes: OwnChange[] = []
    for (const { sha, prior } of entries.filter(({ subject }) => OWN_COMMIT.test(subject))) {
      // Against the head just before it, not its parent: a note amended onto earlier work is not that work again.
      const paths = await changedPaths(scratch, prior, sha)
      if (!paths) return unavailable('git_diff_failed')
      const realPaths = paths.filter(path => !isMemberNotePath(withoutPrefix(path, prefix), member))
      commits.push({ sha, paths: paths.length, realPaths })
      if (realPaths.length === 0) continue
      if (!prior) return unavailable('own_commit_without_parent')
      changes.push({ prior, sha, realPaths })
    }
    return judge(scratch, { before: before.head, after: log.head }, commits, changes)
  })
}

interface OwnCommit {
  sha: string
  paths: number
  realPaths: string[]
}

async function judge(scratch: Scratch, heads: RunHeads, commits: OwnCommit[], changes: OwnChange[]) {
  if (changes.length === 0) return verdict(heads, commits, new Set())
  const contribution = await ownContributionTree(scratch, heads.before, changes).catch(() => null)
  if (!contribution) return verdict(heads, commits, null)
  const netPaths = await changedPaths(scratch, heads.before, contribution)
  if (!netPaths) return unavailable('git_diff_failed')
  const carried = await retainedPaths(scratch, heads, contribution, netPaths).catch(() => null)
  return carried ? verdict(heads, commits, carried) : unavailable('git_tree_failed')
}

/** `carried` is null when the run's own commits could not be told from the rest. */
function verdict(heads: RunHeads, commits: OwnCommit[], carried: Set<string> | null): RunProgress {
  const rows = commits.map(({ sha, paths, realPaths }): CommitRow => {
    const kept = realPaths.filter(path => carried?.has(path))
    const fate = kept.length > 0 ? 'real' : carried ? 'discarded' : 'unattributed'
    return {
      sha,
      kind: realPaths.length > 0 ? fate : 'note_only',
      paths,
      real_paths: kept.slice(0, MAX_LISTED_PATHS),
    }
  })
  return {
    ok: true,
    evidence: 'git',
    reason: null,
    head_before: heads.before,
    head_after: heads.after,
    real_change: rows.some(({ kind }) => kind === 'real'),
    attribution: carried ? null : 'own_commits_not_replayable',
    commits: rows,
  }
}

const unavailable = (reason: UnavailableReason): RunProgress => ({
  ok: false,
  evidence: 'unavailable',
  reason,
  real_change: false,
  commits: [],
})
