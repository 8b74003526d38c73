/**
 * One mission block from top to bottom: cut a snapshot, let the worker plan in it, check that nothing has moved, take the
 * snapshot away. All but the last share one budget of time.
 */
import { mkdtemp, realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { messageOf } from '../../../base/errors'
import type { Git, GitResult } from '../../../base/process/git'
import type { Planned, Planner } from './planner'
import {
  budgetOf,
  MISSION_BLOCK_MAX_BUDGET_USD,
  MISSION_BLOCK_TIMEOUT_MS,
  type ReceiptPatch,
  stopped,
  TIME_IS_UP,
  timeOf,
  VERIFIER_ARGS,
  verifierOf,
  worktreeOf,
} from './receipt'
import { type RunGit, removeSnapshot } from './snapshot'

export interface BlockRunNeeds {
  runGit: Git['runGit']
  planner: Planner
  now: () => number
}

export interface BlockRun {
  root: string
  prompt: string
  context: string
  /** Writes a stage into the receipt. */
  report: (patch: ReceiptPatch) => Promise<void>
}

/** Answers the receipt's last change, whatever has gone wrong. */
export async function runMissionBlockOnce(
  { runGit, planner, now }: BlockRunNeeds,
  { root, prompt, context, report }: BlockRun,
): Promise<ReceiptPatch> {
  const startedAt = now()
  const remainingMs = () => startedAt + MISSION_BLOCK_TIMEOUT_MS - now()
  const git: RunGit = (cwd, args, timeoutMs) => runGit(cwd, args, { timeoutMs })
  let snapshot = ''

  function gitInTime(cwd: string, args: string[], longestMs: number) {
    const timeoutMs = Math.min(longestMs, remainingMs())
    if (timeoutMs <= 0) throw new Error(TIME_IS_UP)
    return git(cwd, args, timeoutMs)
  }

  const readHead = () => gitInTime(root, ['rev-parse', 'HEAD'], 5000)

  async function work(): Promise<ReceiptPatch> {
    const stage = 'Preparing isolated snapshot'
    await report({ status: 'running', stage, startedAt: new Date(startedAt).toISOString() })
    const found = await gitInTime(root, ['rev-parse', '--show-toplevel'], 5000)
    const projectRoot = outputOf(found, 'Project is not a git repository.') || root
    if ((await realpath(projectRoot)) !== (await realpath(root)))
      throw new Error('Mission must start at the saved project root.')
    const sourceHead = outputOf(await readHead(), 'Could not resolve the project HEAD.')

    const folder = await mkdtemp(join(tmpdir(), 'tarquen-mission-block-'))
    snapshot = join(folder, basename(projectRoot) || 'worktree')
    const added = await gitInTime(root, ['worktree', 'add', '--detach', snapshot, sourceHead], 30_000)
    outputOf(added, 'Could not create the disposable mission worktree.')
    await report({ stage: 'Researching and planning', sourceHead, worktree: worktreeOf(snapshot, false) })

    const planned = await planner({ prompt, context, projectRoot, sourceHead, snapshot, remainingMs })
    const status = await gitInTime(snapshot, VERIFIER_ARGS, 10_000)
    const after = await readHead()
    return verdictOn(planned, status, { before: sourceHead, after: after.ok ? after.stdout.trim() : '' })
  }

  const verdict = await work().catch(
    (error): ReceiptPatch => ({ ...stopped(messageOf(error)), verifier: verifierOf('failed') }),
  )
  const durationMs = now() - startedAt
  const timing = {
    durationMs,
    finishedAt: new Date(startedAt + durationMs).toISOString(),
    time: timeOf(durationMs, verdict.error === TIME_IS_UP),
  }
  const isCleanedUp = !snapshot || (await removeSnapshot(git, root, snapshot).catch(() => false))
  return {
    ...verdict,
    ...timing,
    ...(!isCleanedUp && stopped('The disposable mission worktree could not be fully cleaned up.')),
    worktree: worktreeOf(snapshot, isCleanedUp),
    verifier: {
      ...verdict.verifier,
      status: verdict.verifier?.status === 'passed' && isCleanedUp ? 'passed' : 'failed',
      worktreeCleanedUp: isCleanedUp,
    },
  }
}

function verdictOn(
  planned: Planned,
  status: GitResult,
  head: { before: string; after: string },
): ReceiptPatch {
  const { model, plan, costUsd, failure } = planned
  const filesChanged = status.stdout
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .slice(0, 80)
  const noWorktreeDiff = filesChanged.length === 0
  const sourceHeadUnchanged = head.after === head.before
  const isWithinBudget = (costUsd ?? 0) <= MISSION_BLOCK_MAX_BUDGET_USD
  const isVerified = status.ok && noWorktreeDiff && sourceHeadUnchanged
  const error = [
    planned.timedOut && TIME_IS_UP,
    failure,
    !plan && 'The mission agent returned no plan.',
    !isWithinBudget && 'The mission exceeded its $0.50 budget.',
    !sourceHeadUnchanged &&
      'The source HEAD changed while the mission was running, so the result was rejected.',
    !isVerified && 'The read-only mission changed its disposable worktree and was rejected.',
  ].find(Boolean)
  return {
    ...(error ? stopped(error.slice(0, 1000)) : { ok: true, status: 'done', stage: 'Complete', error: '' }),
    model,
    output: error ? '' : plan,
    sourceHeadAfter: head.after,
    sourceHeadUnchanged,
    filesChanged,
    budget: budgetOf(costUsd, isWithinBudget),
    verifier: { ...verifierOf(isVerified ? 'passed' : 'failed'), noWorktreeDiff, sourceHeadUnchanged },
    agent: { status: planned.status, stderrTail: planned.stderr.slice(-4000) },
  }
}

function outputOf({ ok, stdout, stderr, error }: GitResult, otherwise: string): string {
  if (!ok) throw new Error(stderr.trim() || error || otherwise)
  return stdout.trim()
}
