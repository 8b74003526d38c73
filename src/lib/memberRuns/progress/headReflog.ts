/** A worktree's HEAD has a reflog of its own, which tells what was committed there from what was merged in. */
import type { Git } from '../../base/process/git'

export const EVIDENCE_TIMEOUT_MS = 30_000

export interface ReflogEntry {
  sha: string
  subject: string
}

export interface HeadReflog {
  head: string
  /** Newest first. */
  entries: ReflogEntry[]
}

export type RunSnapshot = { ok: true; head: string; count: number; top: ReflogEntry | null } | { ok: false }

/** Taken before the engine starts. */
export async function snapshotRunGitEvidence(git: Git, worktreePath?: string | null): Promise<RunSnapshot> {
  const log = worktreePath ? await readHeadReflog(git, worktreePath) : null
  if (!log || !endsAtHead(log)) return { ok: false }
  return { ok: true, head: log.head, count: log.entries.length, top: log.entries[0] ?? null }
}

export async function readHeadReflog(git: Git, worktreePath: string): Promise<HeadReflog | null> {
  const run = (...args: string[]) => git.runGit(worktreePath, args, { timeoutMs: EVIDENCE_TIMEOUT_MS })
  const head = await run('rev-parse', '--verify', 'HEAD^{commit}')
  const log = await run('log', '-g', '--no-show-signature', '--format=%H%x1f%gs%x1e', 'HEAD', '--')
  if (!head.ok || !log.ok) return null
  const entries = log.stdout.split('\x1e').flatMap(row => {
    const [sha, subject = ''] = row.trim().split('\x1f')
    return sha ? [{ sha, subject }] : []
  })
  return { head: head.stdout, entries }
}

/** Oldest first, each with the head before it. Null when the log was rewritten or a commit bypassed it. */
export function entriesSince(before: Extract<RunSnapshot, { ok: true }>, log: HeadReflog) {
  const { head, entries } = log
  const added = entries.length - before.count
  const formerTop = entries[added]
  const isContinuous =
    added >= 0 &&
    (!before.top || (formerTop?.sha === before.top.sha && formerTop.subject === before.top.subject)) &&
    endsAtHead(log) &&
    (added > 0 || head === before.head)
  if (!isContinuous) return null
  return entries
    .slice(0, added)
    .map((entry, index) => ({ ...entry, prior: entries[index + 1]?.sha ?? null }))
    .reverse()
}

const endsAtHead = ({ head, entries }: HeadReflog) => (entries[0]?.sha ?? head) === head
