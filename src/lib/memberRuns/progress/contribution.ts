/**
 * What a run's own commits add up to, and how much of that the final head still holds. All of it is worked out in a
 * scratch index: no ref, working file or real index changes, and only loose objects are written.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Git } from '../../base/process/git'
import { EVIDENCE_TIMEOUT_MS } from './headReflog'

/** The result must not depend on whether the person has told git who they are. */
const SYNTHETIC_IDENTITY = {
  GIT_AUTHOR_NAME: 'member-run-progress',
  GIT_AUTHOR_EMAIL: 'member-run-progress@localhost',
  GIT_COMMITTER_NAME: 'member-run-progress',
  GIT_COMMITTER_EMAIL: 'member-run-progress@localhost',
}

export interface OwnChange {
  prior: string
  sha: string
  realPaths: string[]
}

export interface RunHeads {
  before: string
  after: string
}

export type Scratch = ReturnType<typeof scratchIn>

export async function withScratch<Value>(
  git: Git,
  worktreePath: string,
  work: (scratch: Scratch) => Promise<Value>,
): Promise<Value> {
  const folder = await mkdtemp(join(tmpdir(), 'member-run-progress-'))
  return work(scratchIn(git, worktreePath, folder)).finally(() =>
    rm(folder, { recursive: true, force: true }),
  )
}

/** Between two commits or trees; what a first commit brought when there is no `from`. Null when git fails. */
export async function changedPaths(
  { attempt }: Scratch,
  from: string | null,
  to: string,
): Promise<string[] | null> {
  const sides = from ? [from, to] : ['--root', '--no-commit-id', to]
  const { ok, stdout } = await attempt([
    'diff-tree',
    '-r',
    '--name-only',
    '--no-renames',
    '-z',
    ...sides,
    '--',
  ])
  return ok ? stdout.split('\0').filter(Boolean) : null
}

/** The tree of the head before the run with only these changes replayed on it. Fails when one of them doesn't apply. */
export async function ownContributionTree({ run, patchFile }: Scratch, before: string, changes: OwnChange[]) {
  await run(['read-tree', before])
  for (const { prior, sha, realPaths } of changes) {
    // Through a file, so that content in any encoding survives; by plumbing, which the person's diff settings don't reach.
    const asPatch = ['-p', '--binary', '--full-index', '--no-renames', `--output=${patchFile}`]
    await run(['diff-tree', ...asPatch, prior, sha, '--', ...realPaths])
    await run(['apply', '--cached', '--3way', '--whitespace=nowarn', patchFile])
  }
  return run(['write-tree'])
}

/**
 * The paths whose contributed change the final head holds: merging just that change into it gives the same head again.
 * Others' edits nearby merge cleanly; a reset or an overwrite doesn't. Fails when git can't tell.
 */
export async function retainedPaths(
  scratch: Scratch,
  heads: RunHeads,
  contribution: string,
  netPaths: string[],
) {
  const { run, attempt } = scratch
  const differing = await changedPaths(scratch, contribution, heads.after)
  if (!differing) throw new Error('the final head could not be compared')
  const commitOf = (tree: string) =>
    run(['commit-tree', tree, '-p', heads.before, '-m', 'member run contribution'])
  const finalTree = await run(['rev-parse', '--verify', `${heads.after}^{tree}`])
  // As a child of the head before the run, which makes that the merge's base: git before 2.40 can't be told one.
  const final = await commitOf(finalTree)

  const retained = new Set(netPaths)
  // A path that stands in the head as it was contributed needs no merge.
  for (const path of differing.filter(path => retained.has(path))) {
    const single = await commitOf(await treeWithOnly(scratch, heads.before, contribution, path))
    const merge = await attempt(['merge-tree', '--write-tree', '--no-messages', final, single])
    const isConflict = merge.status === 1
    if (!merge.ok && !isConflict) throw new Error(merge.error ?? merge.stderr)
    if (isConflict || merge.stdout.split('\n')[0] !== finalTree) retained.delete(path)
  }
  return retained
}

async function treeWithOnly({ run }: Scratch, before: string, contribution: string, path: string) {
  await run(['read-tree', before])
  const rows = await run(['ls-tree', '-r', '-z', '--full-tree', contribution, '--', path])
  const row = rows.split('\0').find(row => row.endsWith(`\t${path}`))
  if (row) await run(['update-index', '-z', '--index-info'], `${row}\0`)
  else await run(['update-index', '--force-remove', '--', path])
  return run(['write-tree'])
}

function scratchIn(git: Git, worktreePath: string, folder: string) {
  const options = {
    timeoutMs: EVIDENCE_TIMEOUT_MS,
    env: { ...SYNTHETIC_IDENTITY, GIT_INDEX_FILE: join(folder, 'index'), GIT_LITERAL_PATHSPECS: '1' },
  }
  return {
    patchFile: join(folder, 'patch'),
    run: (args: string[], input?: string) => git.gitOutput(worktreePath, args, { ...options, input }),
    attempt: (args: string[]) => git.runGit(worktreePath, args, options),
  }
}
