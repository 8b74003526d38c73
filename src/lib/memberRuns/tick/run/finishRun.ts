/** After the engine: what it really changed, what becomes of its worktree, its target and its trial, and the final payload. */
import { messageOf } from '../../../base/errors'
import { textOf } from '../../../base/json/fields'
import { modelSelectionOutcome } from '../../../members/brain/engineHolds'
import { taskEvidenceDigest, usefulWorkFingerprint } from '../../alwaysOn/evidence'
import { memberInputFingerprint } from '../../batch/inputFingerprint'
import { isolatedRepoSync } from '../../drift/repoSync'
import { changedTaskIds, finishLearning } from '../../learning/finishLearning'
import { rememberTrial, saveLearningHistory } from '../../learning/trial'
import { classifyRunProgress } from '../../progress/runProgress'
import { saysInboxDone } from '../../prompt/inboxDone'
import { agentRecord, type EngineRun } from '../../receipt/agentRecord'
import { relativeRepoPath } from '../../receipt/payload'
import { readTargetBackoff, recordTargetResult } from '../../target/targetRotation'
import { executionWorktreeRecord } from '../../worktree/worktreeRecord'
import { checkOffInboxTask, readTasks } from '../memberFiles'
import type { TickPlan } from '../plan'
import { basePayload } from '../planRecord'
import { endTick, receiptLine, type Tick, type TickEnd } from '../tick'
import { inspectWorktree, releaseWorktree } from '../workspace'
import { classifyRun, engineMemory } from './classifyRun'
import type { PreparedRun } from './prepareRun'

const NOT_ISOLATED = {
  ok: false,
  evidence: 'not_isolated',
  reason: null,
  real_change: false,
  commits: [],
} as const

type Evidence = Awaited<ReturnType<typeof gatherEvidence>>

export async function finishRun(
  tick: Tick,
  plan: TickPlan,
  prepared: PreparedRun,
  run: EngineRun,
): Promise<TickEnd> {
  const { root, member } = tick
  const { before, learning } = prepared
  const evidence = await gatherEvidence(tick, plan, prepared)
  const { inspection, progress, newHead, hasTaskChange } = evidence
  const isOperatorStop = tick.lease?.isStopped() ?? false
  const isLiveProof = tick.options.liveProof
  const verdict = classifyRun({
    run,
    isOperatorStop,
    isLiveProof,
    before: before.inspection,
    after: inspection,
  })
  const { score, cleanup } = await settleWorktree(tick, plan, prepared, evidence)
  // An item that stays open would be every later run's goal again.
  if (verdict.ok && !isOperatorStop && prepared.inbox && saysInboxDone(run.output))
    await checkOffInboxTask(root, member, prepared.inbox).catch(error =>
      console.error(`Could not check off the inbox: ${messageOf(error)}`),
    )

  const usefulChange = score
    ? score.kept
    : run.ok && !isOperatorStop && (progress.real_change || hasTaskChange)
  const backoff = readTargetBackoff(plan.previous)
  const target = verdict.countsForTarget
    ? recordTargetResult(backoff, plan.selection, run.ok && usefulChange)
    : null
  const trial =
    learning && (run.ok || run.timed_out) && !verdict.isStopped
      ? finishLearning({
          plan: learning.plan,
          receipt: relativeRepoPath(root, tick.receiptPath),
          output: run.output,
          usefulChange,
          score,
          changedTasks: evidence.changedTasks,
          commit: newHead,
          timedOut: run.timed_out,
        })
      : null

  const { status, modelBlock } = verdict
  const escalationSummary = target?.escalation_summary
  const base = basePayload(tick, plan, status, { agent: run, usefulChange, escalationSummary, trial })
  const progressHead = newHead ?? (textOf(plan.previous.progress_head) || null)
  const ask = modelBlock && !plan.engine.isAutomatic ? modelSelectionOutcome(modelBlock.model).text : null
  const finishedAt = new Date().toISOString()
  const outcome = {
    ...base,
    needs_user: ask !== null,
    ask,
    composed_prompt: prepared.bootPrompt,
    execution_worktree: plan.worktree && executionWorktreeRecord(plan.worktree, inspection, cleanup),
    ok: verdict.ok,
    useful_fingerprint: usefulWorkFingerprint({
      receipt: { ...base, status: progressHead ? `${status}@${progressHead}` : status },
      taskDigest: evidence.taskDigest,
    }),
    useful_change: usefulChange,
    ...(score && { product_score: score }),
    task_evidence_changed: hasTaskChange,
    input_fingerprint: before.inputFingerprint,
    input_changed_during_run: evidence.inputFingerprint !== before.inputFingerprint,
    run_progress: progress,
    progress_head: progressHead,
    retained_work: verdict.retainedWork,
    reason: verdict.reason,
    rejected_model: modelBlock,
    ...engineMemory(plan.engine, run, verdict, finishedAt),
    next_model: null,
    sync_hold_reason: null,
    repo_sync: evidence.repoSync,
    agent: agentRecord(run, verdict.failureClass),
    target_backoff: target?.state ?? backoff,
    blocked_note: target?.blocked_note ?? null,
    next_command: `nuvro member status ${member}`,
    finished_at: finishedAt,
    ...(trial && { always_on_learning: trial }),
  }
  const lines = [
    `Operate: ${member} — ${status}`,
    run.error && `Agent error: ${run.error}`,
    receiptLine(tick),
    `Next: ${outcome.next_command}`,
  ]

  async function indexTrial() {
    if (!learning || !trial) return
    await saveLearningHistory(root, member, rememberTrial(learning.history, trial)).catch(error =>
      console.error(`Could not index the saved Dovovo Vo trial: ${messageOf(error)}`),
    )
  }
  return { ...endTick(tick, outcome, lines), afterReceipt: indexTrial }
}

/** From git and the tasks alone, never from what the engine says. */
async function gatherEvidence(tick: Tick, plan: TickPlan, { before }: PreparedRun) {
  const { root, member, git } = tick
  const { worktree, selection } = plan
  const [inspection, progress, tasks, repoSync, inputFingerprint] = await Promise.all([
    inspectWorktree(tick, plan),
    worktree
      ? classifyRunProgress(git, {
          worktreePath: worktree.path,
          projectPath: worktree.project_path,
          member,
          before: before.gitEvidence,
        })
      : NOT_ISOLATED,
    readTasks(root),
    isolatedRepoSync(git, root),
    memberInputFingerprint(root, member),
  ])
  const scope = { member, selectedTarget: selection.target, nextStep: selection.target }
  const taskDigest = taskEvidenceDigest(tasks, scope)
  return {
    inspection,
    progress,
    newHead: progress.real_change ? progress.head_after : null,
    taskDigest,
    hasTaskChange: taskDigest !== taskEvidenceDigest(before.tasks, scope),
    changedTasks: changedTaskIds(before.tasks, tasks, scope),
    repoSync,
    inputFingerprint,
  }
}

/** Work stays on the member's branch for a person to land. Only a change that the score keeps is pushed. */
async function settleWorktree(
  tick: Tick,
  plan: TickPlan,
  { cwd, before }: PreparedRun,
  { inspection }: Evidence,
) {
  const { root, member, scoreStep } = tick
  const { score, worktree } = plan
  const decision =
    score && (await scoreStep.finishProductScore({ root, execRoot: cwd, score, gitBefore: before.scoreGit }))
  const cleanup = inspection?.ok && !inspection.produced ? await releaseWorktree(tick, plan) : null
  if (!decision || !worktree) return { score: decision, cleanup }
  const request = { root, member, decision, copy: worktree, wasCleanupAttempted: cleanup !== null }
  return { score: await tick.finishFirst(scoreStep.settleScoreCopy(request)), cleanup }
}
