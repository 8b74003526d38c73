/** Keeps a runs folder small. A receipt stays while it is recent, among the newest of its kind, or tracked by git. */
import { realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { succeeds } from '../../base/async/outcomes'
import { DAY_MS, isRecent } from '../../base/durations'
import { type Fields, numberOf } from '../../base/json/fields'
import { type Git, repositoryAround } from '../../base/process/git'
import { readJsonFields, unlink, writeJsonAtomic } from '../../projects/ownFiles'
import { RUNS_FOLDER } from '../../projects/runsFolder'
import { listRunFiles } from './receipts'

export const KEEP_PER_KIND = 30
export const KEEP_DAYS = 3

const RECEIPT_ENDING = /(-\d{4}-\d\d-\d\dT[\d-]+Z)?\.(jsonl?|out\.log)$/i

export interface PruneOptions {
  repoRoot: string
  git: Git
  /** By default nothing is deleted. */
  apply?: boolean
  keepPerKind?: number
  keepDays?: number
}

export interface PruneReport {
  ok: boolean
  considered: number
  planned: number
  deleted: number
  /** The size of the planned files. */
  bytes: number
  kinds: number
  trackedKept: number
  error?: string
}

const NOTHING_DONE = { ok: false, considered: 0, planned: 0, deleted: 0, bytes: 0, kinds: 0, trackedKept: 0 }

/** Never fails. */
export async function pruneReceipts(options: PruneOptions): Promise<PruneReport> {
  const { repoRoot, git, apply = false, keepPerKind = KEEP_PER_KIND, keepDays = KEEP_DAYS } = options
  const cutOff = Date.now() - Math.max(0, keepDays) * DAY_MS
  const files = await listRunFiles(repoRoot, name => RECEIPT_ENDING.test(name)).catch(() => null)
  if (!files) return NOTHING_DONE
  const tracked = await trackedNames(repoRoot, git)
  if (!tracked) return { ...NOTHING_DONE, error: 'git could not say which receipts it tracks' }

  const receipts = files.filter(({ name }) => !tracked.has(name))
  const newerOfKind = new Map<string, number>()
  const planned = receipts.filter(({ name, modifiedAt }) => {
    const kind = name.replace(RECEIPT_ENDING, '')
    const newerCount = newerOfKind.get(kind) ?? 0
    newerOfKind.set(kind, newerCount + 1)
    return newerCount >= keepPerKind && modifiedAt < cutOff
  })

  let deleted = 0
  for (const { path } of apply ? planned : [])
    deleted += await unlink(path).then(
      () => 1,
      () => 0,
    )
  return {
    ok: true,
    considered: receipts.length,
    planned: planned.length,
    deleted,
    bytes: planned.reduce((sum, { size }) => sum + size, 0),
    kinds: newerOfKind.size,
    trackedKept: tracked.size,
  }
}

/** For runs too short to prune in between. Never fails. */
export async function pruneDaily(repoRoot: string, git: Git): Promise<void> {
  const note = join(repoRoot, '.nuvro/state/team-hub-loop-pruned.json')
  const { prunedAt } = await readJsonFields(note).catch((): Fields => ({}))
  if (isRecent(numberOf(prunedAt) ?? 0, DAY_MS)) return
  // Noted first: if the note can't be written, every run would prune again.
  const isNoted = await succeeds(writeJsonAtomic(note, { prunedAt: Date.now() }))
  if (isNoted) await pruneReceipts({ repoRoot, git, apply: true })
}

/** Null when git fails inside a repository: then any of the files may be tracked. */
async function trackedNames(root: string, { runGit }: Git): Promise<Set<string> | null> {
  const { ok, stdout } = await runGit(root, ['ls-files', '-z', RUNS_FOLDER])
  if (ok) return new Set(stdout.split('\0').flatMap(path => basename(path) || []))
  return repositoryAround(await realpath(root).catch(() => root)) ? null : new Set()
}
