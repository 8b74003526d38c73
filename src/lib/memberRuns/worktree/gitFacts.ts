/** Small questions to git that a tick asks in several places. */
import type { Git, GitResult } from '../../base/process/git'

/** The commit that a ref names; null when it names none. */
export async function refHead(git: Git, root: string, ref: string): Promise<string | null> {
  const { ok, stdout } = await git.runGit(root, [
    'rev-parse',
    '--verify',
    '--end-of-options',
    `${ref}^{commit}`,
  ])
  return ok ? stdout : null
}

/**
 * Where in its repository a project lies, such as `app/`; empty for one that is the whole of it. Git's own paths and its
 * worktrees begin at the repository's top.
 */
export async function projectPrefix(git: Git, root: string): Promise<string> {
  const { ok, stdout } = await git.runGit(root, ['rev-parse', '--show-prefix'])
  return ok ? stdout : ''
}

/** The checkout around a submodule, and the one around that; null for a repository that is none. */
export async function outermostCheckout(git: Git, root: string): Promise<string | null> {
  const { stdout } = await git.runGit(root, ['rev-parse', '--show-superproject-working-tree'])
  return stdout ? ((await outermostCheckout(git, stdout)) ?? stdout) : null
}

/** Null when they can't be counted. */
export async function countCommits(git: Git, root: string, ...revisions: string[]): Promise<number | null> {
  const { ok, stdout } = await git.runGit(root, ['rev-list', '--count', ...revisions, '--'])
  return ok ? Number(stdout) : null
}

/** The short name of what a symbolic ref points at; null for a detached HEAD or a pointer that isn't set. */
export async function symbolicRef(git: Git, root: string, name: string): Promise<string | null> {
  const { ok, stdout } = await git.runGit(root, ['symbolic-ref', '--quiet', '--short', name])
  return ok ? stdout : null
}

/** Git's own words, else why it didn't run, else the command's name with its status. */
export const failureText = ({ stderr, error, status }: GitResult, command: string): string =>
  stderr || error || `git ${command} exited ${status}`
