/**
 * A blocked attempt often leaves a good candidate. The next builder starts from its patch and from the review that
 * rejected it. If anything fails here, the attempt starts without them.
 */
import { lstatSync, readdirSync, realpathSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { isModelId, isObjectId, isRunId, type Job, newestFirst, regressionPathOf } from '../job'
import type { Sandbox } from '../sealed/runSealedReader'
import { CHECKPOINT_SCHEMA, checkpointFileOf, readRecord, receiptsFolderOf } from './records'
import { captureRetryPatch } from './retainedCheckout'

const PAUSES = ['sandbox_metadata_changed', 'master_changed', 'validation_rejected']
const SAME_PROBLEM = ['projectPath', 'sourceThreadId', 'target', 'member', 'problem'] as const
const LONGEST_REVIEW = 128 * 1024

export interface RetryEvidence {
  /** The run that created the candidate. */
  runId: string
  commit: string
  patch: string
  /** The review that rejected it. */
  feedback?: string
  /** The candidate had passed verification when its run was interrupted. */
  checkpointed?: true
  /** Why the flight paused. */
  stage?: string
  /** Only for a clean Codex candidate that failed because main had changed. */
  provenance?: { engine: 'codex'; model: string; commit: string; tree: string; success: true }
}

/** From earlier blocked runs of exactly the same problem, the newest first. Stopped runs are never reused. */
export const findNativeRetryEvidence = (job: Job, sandbox: Sandbox): RetryEvidence | null =>
  orNull(() => {
    if (!isRunId(job.runId)) return null
    const earlierRuns = filesIn(dirname(job.jobFile), /^problem-.{36}\.json$/)
      .map(readRecord)
      .filter(run => run.stage === 'blocked' && isRunId(run.runId) && run.runId !== job.runId)
      .filter(run => run.taskId && isAbout(run, job))
      .sort(newestFirst)
    if (earlierRuns.length === 0) return null
    const allReceipts = filesIn(receiptsFolderOf(job.projectPath), /^dispatch-.*\.json$/)
      .map(file => ({ file, changedAt: lstatSync(file).mtimeMs }))
      .sort((one, other) => other.changedAt - one.changedAt)
      .map(({ file }) => readRecord(file))

    return firstOf(earlierRuns, run => {
      const receipts = allReceipts.filter(({ context }) => recordOf(context).runId === run.runId)
      const [, model] = /^codex · (.+)$/.exec(textOf(run.buildEngine)) ?? []
      return (
        orNull(() => fromCheckpoint(job, run, receipts, sandbox)) ??
        firstOf(
          receipts.filter(({ status }) => status === 'failed'),
          receipt =>
            captureNativeFlightRetryEvidence(job, receipt, sandbox, run.taskId, { engine: 'codex', model }),
        )
      )
    })
  })

/** From one flight's result or its receipt. `recordedBuild` is used if that doesn't name the builder. */
export const captureNativeFlightRetryEvidence = (
  job: Job,
  receipt: Fields,
  sandbox: Sandbox,
  taskId: unknown,
  recordedBuild?: Fields,
): RetryEvidence | null =>
  orNull(() => {
    const { source, sourceThreadId, runId, build = recordedBuild, retainedReplay } = recordOf(receipt.context)
    const isOfRepository =
      receipt.root && realpathSync(textOf(receipt.root)) === realpathSync(job.projectPath)
    if (!isOfRepository || source !== 'one_lap' || sourceThreadId !== job.sourceThreadId || !isRunId(runId))
      return null
    const rowsOfTask = (rows: unknown) =>
      listOf(rows)
        .map(recordOf)
        .filter(({ task }) => task === taskId)
    const pause = rowsOfTask(receipt.paused).find(({ stage }) => PAUSES.includes(textOf(stage))) ?? {}
    const [result = {}] = rowsOfTask(receipt.results)
    const base = pause.master_before || recordOf(pause.change).base
    const { candidate_commit: commit, candidate_tree: tree } = result
    if (!isObjectId(base) || !isObjectId(commit) || !isObjectId(tree) || commit === base) return null
    const stage = textOf(pause.stage)
    const feedback = stage === 'validation_rejected' ? rejectionOf(pause, commit, tree) : undefined
    if (feedback === null) return null

    const patch = captureRetryPatch(sandbox, textOf(pause.worktree), base, commit, tree)
    const { engine, model } = recordOf(build)
    const isCleanCodex =
      receipt.review_only === true &&
      [receipt.engine, result.engine, engine].every(name => name === 'codex') &&
      result.exitCode === 0 &&
      !(result.restaffed || result.handover || result.deadEngine)
    // A candidate is replayed only once.
    const mayReplay = stage === 'master_changed' && !retainedReplay && isCleanCodex && isModelId(model)
    return {
      runId,
      commit,
      stage,
      patch: forRun(job, runId, patch),
      ...(mayReplay && { provenance: { engine: 'codex', model, commit, tree, success: true } }),
      ...(feedback && { feedback }),
    }
  })

function fromCheckpoint(job: Job, run: Fields, receipts: Fields[], sandbox: Sandbox): RetryEvidence | null {
  const runId = textOf(run.runId)
  const checkpoint = readRecord(checkpointFileOf(job.projectPath, runId))
  const { schema, verified, approved, base, commit, tree } = checkpoint
  const isOfRun = checkpoint.runId === runId && checkpoint.taskId === run.taskId && isAbout(checkpoint, job)
  if (schema !== CHECKPOINT_SCHEMA || verified !== true || approved !== false || !isOfRun) return null
  if (!isObjectId(base) || !isObjectId(commit) || !isObjectId(tree)) return null
  const patch = captureRetryPatch(sandbox, textOf(checkpoint.worktree), base, commit, tree)
  const review = firstOf(
    receipts,
    receipt => captureNativeFlightRetryEvidence(job, receipt, sandbox, listOf(receipt.tasks)[0])?.feedback,
  )
  const feedback = review ?? textOf(checkpoint.priorReview)
  return { runId, commit, patch: forRun(job, runId, patch), feedback, checkpointed: true }
}

/** The review that rejected exactly this verified candidate, or null. */
function rejectionOf(pause: Fields, commit: string, tree: string): string | null {
  const [review, check] = [recordOf(pause.validator_result), recordOf(pause.verifier_result)]
  const isRejection = review.independent && !review.passed && review.verdict === 'reject'
  const isVerified = check.passed && check.status === 0
  const isOfCandidate =
    review.worktree_unchanged &&
    check.candidate_commit === commit &&
    check.candidate_tree === tree &&
    recordOf(pause.change).head === commit
  const { output } = review
  const isUsable = typeof output === 'string' && Buffer.byteLength(output) <= LONGEST_REVIEW
  return isRejection && isVerified && isOfCandidate && isUsable ? output : null
}

const isAbout = (record: Fields, job: Job) => SAME_PROBLEM.every(name => record[name] === job[name])

/** The regression test's name contains the run's id. */
const forRun = (job: Job, earlierRunId: string, patch: string) =>
  patch.replaceAll(regressionPathOf(earlierRunId), regressionPathOf(job.runId))

const filesIn = (folder: string, pattern: RegExp) =>
  readdirSync(folder).flatMap(name => (pattern.test(name) ? join(folder, name) : []))

function firstOf<Item, Found>(items: Item[], find: (item: Item) => Found | null | undefined): Found | null {
  for (const item of items) {
    const found = find(item)
    if (found) return found
  }
  return null
}

function orNull(find: () => RetryEvidence | null): RetryEvidence | null {
  try {
    return find()
  } catch {
    return null
  }
}
