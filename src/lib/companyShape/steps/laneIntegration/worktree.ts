/** Creates and removes a lane's temporary worktree. */
import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { isoFileStamp } from '../../../base/text/timeTexts'
import { backendRootOf } from '../frame/settings'
import type { StepRun } from '../frame/step'
import { commandEntry } from './trial'

export type WorktreeCleanup = Awaited<ReturnType<typeof cleanupGeneratedWorktree>>

const GENERATED = 'feedback-batch-lane-'

export const newWorktreePath = (run: StepRun, laneId: string): string =>
  join(worktreeRootOf(run), `${GENERATED}${laneId}-${isoFileStamp(new Date(run.generatedAt))}`)

export async function cleanupGeneratedWorktree(run: StepRun, path: string | null) {
  const skippedReason = reasonToLeave(run, path)
  if (skippedReason || !path) return { attempted: false, removed: false, skippedReason, commands: [] }

  const git = async (label: string, args: string[], timeoutMs: number) => ({
    label,
    cwd: run.root,
    ...(await run.command(['git', '-C', backendRootOf(run), 'worktree', ...args], timeoutMs)),
  })
  const remove = await git('cleanup-worktree-remove', ['remove', '--force', path], 180_000)
  // Spares the person's worktrees on a disk that isn't connected now. Git itself uses the same age.
  const prune = () => git('cleanup-worktree-prune', ['prune', '--expire=3.months.ago'], 60_000)
  const records = remove.ok ? [remove, await prune()] : [remove]
  return {
    attempted: true,
    removed: records.every(({ ok }) => ok),
    skippedReason,
    commands: records.map(commandEntry),
  }
}

/** By default next to the backend's checkout. */
const worktreeRootOf = (run: StepRun) =>
  run.given.path('--worktree-root') ?? `${backendRootOf(run)}-worktrees`

function reasonToLeave(run: StepRun, path: string | null): string | null {
  if (run.given.text('--fixture')) return 'fixture mode'
  if (run.given.has('--keep-worktree')) return '--keep-worktree set'
  if (!path) return 'no worktree path'
  if (!generatedWorktreeAllowedForCleanup(path, worktreeRootOf(run)))
    return 'worktree path is outside generated feedback-batch lane scope'
  return existsSync(path) ? null : 'worktree path does not exist'
}

const generatedWorktreeAllowedForCleanup = (path: string, worktreeRoot: string) =>
  path !== worktreeRoot && pathIsUnder(path, worktreeRoot) && basename(path).startsWith(GENERATED)
