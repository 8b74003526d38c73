/** Takes away the worktree in which a mission block ran, and the temporary folder around it. */
import { realpath, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { GitResult } from '../../../base/process/git'

export type RunGit = (cwd: string, args: string[], timeoutMs: number) => Promise<GitResult>

/** True when nothing is left on the disk and in the repository's list. */
export async function removeSnapshot(git: RunGit, root: string, snapshot: string): Promise<boolean> {
  const removal = await git(root, ['worktree', 'remove', '--force', snapshot], 30_000)
  const isUnregistered = removal.ok || (await isUnlisted(git, root, snapshot))
  const isRemoved = await rm(dirname(snapshot), { recursive: true, force: true }).then(
    () => true,
    () => false,
  )
  return isUnregistered && isRemoved
}

async function isUnlisted(git: RunGit, root: string, snapshot: string): Promise<boolean> {
  const { ok, stdout } = await git(root, ['worktree', 'list', '--porcelain'], 10_000)
  const listed = [...stdout.matchAll(/^worktree (.+)$/gm)].map(([, path = '']) => canonical(path))
  return ok && !(await Promise.all(listed)).includes(await canonical(snapshot))
}

/** Works for removed paths, too: on a Mac the temporary folder lies behind a link. */
const canonical = (path: string): Promise<string> =>
  realpath(path)
    .catch(async () => join(await realpath(dirname(path)), basename(path)))
    .catch(() => resolve(path))
