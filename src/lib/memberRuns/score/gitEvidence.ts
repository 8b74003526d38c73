/** What git knows of a score tick's copy. Every failure is thrown: half the evidence proves nothing. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Git, GitOptions } from '../../base/process/git'
import { withoutPrefix } from '../progress/routinePaths'
import { projectPrefix } from '../worktree/gitFacts'

export interface GitSnapshot {
  head: string
  clean: boolean
}

/** The person's settings must not change how the diff reads. */
const PLAIN_DIFF = ['diff', '-U0', '--no-color', '--no-ext-diff', '--src-prefix=a/', '--dst-prefix=b/']

export const scoreGitSnapshot = async (git: Git, root: string): Promise<GitSnapshot> => ({
  head: await ask(git, root, ['rev-parse', 'HEAD']),
  clean: (await ask(git, root, ['status', '--porcelain'])) === '',
})

/** All that differs from a commit: committed or not, and the files that git doesn't track yet. */
export async function changesSince(git: Git, root: string, head: string) {
  const names = async (...args: string[]) => (await ask(git, root, args)).split('\0').filter(Boolean)
  const prefix = await projectPrefix(git, root)
  const tracked = (await names('diff', '--name-only', '--no-renames', '-z', head)).map(path =>
    withoutPrefix(path, prefix),
  )
  const untracked = await names('ls-files', '--others', '--exclude-standard', '-z')
  const diffs = [await ask(git, root, [...PLAIN_DIFF, head])]
  if (untracked.length > 0) diffs.push(await diffOfNewFiles(git, root, untracked))
  return { changedFiles: [...new Set([...tracked, ...untracked])], diff: diffs.join('\n') }
}

/** Git shows only what an index knows, so they are announced to one that is thrown away. */
async function diffOfNewFiles(git: Git, root: string, files: string[]): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'product-score-index-'))
  const env = { GIT_INDEX_FILE: join(folder, 'index'), GIT_LITERAL_PATHSPECS: '1' }
  try {
    const announce = ['add', '--intent-to-add', '--pathspec-from-file=-', '--pathspec-file-nul']
    await ask(git, root, announce, { env, input: files.join('\0') })
    return await ask(git, root, PLAIN_DIFF, { env })
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

async function ask(git: Git, root: string, args: string[], options?: GitOptions): Promise<string> {
  const { ok, stdout } = await git.runGit(root, args, { timeoutMs: 30_000, ...options })
  if (!ok) throw new Error(`Product score git ${args[0]} failed`)
  return stdout
}
