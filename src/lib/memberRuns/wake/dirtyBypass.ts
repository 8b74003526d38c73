/**
 * A wake waits while files in the member's scope are uncommitted. Most of those are the member's own notes and receipts,
 * which no person needs to clear.
 */
import { listOf, recordOf, textOf } from '../../base/json/fields'
import type { Git } from '../../base/process/git'
import {
  isInMemberDirtyScope,
  isRoutineStatePath,
  normalizeRepoPath,
  withoutPrefix,
} from '../progress/routinePaths'
import { projectPrefix } from '../worktree/gitFacts'
import { changesIn } from '../worktree/inspectWorktree'

const WAKE_LISTS = ['dirty_paths', 'dirty_files', 'dirtyFiles', 'member_scope_dirty']

export interface DirtyBypass {
  allow: boolean
  code: 'not_dirty_scope_wait' | 'dirty_paths_unknown' | 'non_routine_dirty' | 'routine_state_only'
  source: 'injected' | 'wake' | 'git' | 'unknown' | null
  dirty_paths: string[]
  in_scope: string[]
  /** Those in scope that are not routine state. */
  blocked: string[]
}

export interface DirtyWait {
  member: string
  reason: string
  root: string
  wakeJson?: unknown
  /** Instead of the wake's list and git's. */
  dirtyPaths?: string[]
}

export const isMemberScopeDirtyWaitReason = (reason: string): boolean =>
  /dirty/i.test(reason) && /member_scope/i.test(reason)

export async function evaluateRoutineDirtyBypass(git: Git, wait: DirtyWait): Promise<DirtyBypass> {
  const { member, reason } = wait
  if (!isMemberScopeDirtyWaitReason(reason))
    return {
      allow: false,
      code: 'not_dirty_scope_wait',
      source: null,
      dirty_paths: [],
      in_scope: [],
      blocked: [],
    }

  const { source, paths } = await dirtyPathsOf(git, wait)
  const dirty_paths = distinctPaths(paths)
  // Only git lists the whole checkout.
  const in_scope = dirty_paths.filter(path => source !== 'git' || isInMemberDirtyScope(path, member))
  const blocked = in_scope.filter(path => !isRoutineStatePath(path, member))
  const verdict = blocked.length > 0 ? 'non_routine_dirty' : 'routine_state_only'
  const code = in_scope.length > 0 ? verdict : 'dirty_paths_unknown'
  return { allow: code === 'routine_state_only', code, source, dirty_paths, in_scope, blocked }
}

async function dirtyPathsOf(
  git: Git,
  { root, wakeJson, dirtyPaths }: DirtyWait,
): Promise<{ source: DirtyBypass['source']; paths: unknown[] }> {
  if (dirtyPaths) return { source: 'injected', paths: dirtyPaths }
  const named = distinctPaths(listOf(WAKE_LISTS.map(name => recordOf(wakeJson)[name]).find(Boolean)))
  if (named.length > 0) return { source: 'wake', paths: named }
  const prefix = await projectPrefix(git, root)
  // In a larger repository only this folder is the project.
  const status = await git.runGit(root, ['status', '--porcelain', '--untracked-files=all', '-z', '--', '.'], {
    // Keeps git from rewriting the checkout's index.
    env: { GIT_OPTIONAL_LOCKS: '0' },
  })
  if (!status.ok) return { source: 'unknown', paths: [] }
  const paths = changesIn(status.stdout).flatMap(({ oldPath = '', path }) => [oldPath, path])
  return { source: 'git', paths: paths.map(path => withoutPrefix(path, prefix)) }
}

const distinctPaths = (paths: unknown[]): string[] =>
  [...new Set(paths.map(path => normalizeRepoPath(textOf(path))))].filter(Boolean)
