import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pathExistsAsync } from '../../base/files/fileProbes'
import type { Git } from '../../base/process/git'
import { countCommits, failureText, refHead } from './gitFacts'

export interface WorktreePlace {
  worktreePath: string
  branch?: string | null
  baseHead?: string | null
}

export type Inspection =
  | {
      ok: true
      exists: true
      head: string | null
      /** Status letters and path, one for each change. */
      dirty: string[]
      dirty_count: number
      /** Also moves when a file that was dirty already is edited again. */
      dirty_digest: string
      commits_ahead: number | null
      produced: boolean
    }
  | { ok: false; exists: boolean; error: string }

interface Change {
  letters: string
  path: string
  oldPath?: string
}

/** What lies in a member's worktree beyond its base, committed or not. */
export async function inspectMemberOperateWorktree(git: Git, place: WorktreePlace): Promise<Inspection> {
  const { worktreePath, branch, baseHead } = place
  const status = await git.runGit(worktreePath, ['status', '--porcelain=v1', '--untracked-files=all', '-z'])
  if (!status.ok)
    return { ok: false, exists: await pathExistsAsync(worktreePath), error: failureText(status, 'status') }

  const changes = changesIn(status.stdout)
  const [head, commitsAhead, digest] = await Promise.all([
    refHead(git, worktreePath, 'HEAD'),
    baseHead ? countCommits(git, worktreePath, `${baseHead}..${branch || 'HEAD'}`) : null,
    digestOf(git, worktreePath, changes),
  ])
  return {
    ok: true,
    exists: true,
    head,
    dirty: changes.map(
      ({ letters, path, oldPath }) => `${letters} ${oldPath ? `${oldPath} -> ` : ''}${path}`,
    ),
    dirty_count: changes.length,
    dirty_digest: digest,
    commits_ahead: commitsAhead,
    produced: changes.length > 0 || (commitsAhead ?? 0) > 0,
  }
}

/** Reads `git status --porcelain -z`. */
export function changesIn(status: string): Change[] {
  const records = status.split('\0').filter(Boolean).values()
  const changes: Change[] = []
  for (const record of records) {
    const letters = record.slice(0, 2)
    const oldPath = /[RC]/.test(letters) ? records.next().value : undefined
    changes.push({ letters, path: record.slice(3), oldPath })
  }
  return changes
}

async function digestOf(git: Git, worktreePath: string, changes: Change[]): Promise<string> {
  const found = await Promise.all(changes.map(({ path }) => stat(join(worktreePath, path)).catch(() => null)))
  const files = changes.filter((_, index) => found[index]?.isFile()).map(({ path }) => path)
  const ids = new Map(await contentIds(git, worktreePath, files))
  const digest = createHash('sha256')
  for (const { letters, path, oldPath } of changes)
    digest.update(`${letters} ${path}\0${oldPath ? `${oldPath}\0` : ''}${ids.get(path) ?? 'missing'}\0`)
  return digest.digest('hex')
}

/** One call for all. A list that is too long, or holds a file that can't be read, is halved. */
async function contentIds(git: Git, root: string, files: string[]): Promise<[string, string | undefined][]> {
  if (files.length === 0) return []
  const { ok, stdout } = await git.runGit(root, ['hash-object', '--', ...files])
  const ids = ok ? stdout.split('\n') : []
  if (ok || files.length === 1) return files.map((file, index) => [file, ids[index]])
  const half = Math.floor(files.length / 2)
  return [
    ...(await contentIds(git, root, files.slice(0, half))),
    ...(await contentIds(git, root, files.slice(half))),
  ]
}
