/** A tick's plan in words: as its engine reads it, and as its receipt keeps it. */
import { textOf } from '../../base/json/fields'
import { buildMemberSelfImprovement, type TickFacts } from '../learning/selfImprovement'
import { composeBootPrompt } from '../prompt/bootPrompt'
import { composeLiveProofPrompt } from '../prompt/liveProofPrompt'
import type { OperateStatus } from '../receipt/payload'
import { memberContinuityLines } from '../story/continuityLines'
import { wakeFailureCause } from '../wake/runNuvro'
import { readWake } from '../wake/wakeDecision'
import type { Inspection } from '../worktree/inspectWorktree'
import { executionWorktreeRecord } from '../worktree/worktreeRecord'
import type { TickPlan } from './plan'
import type { Tick } from './tick'

/** The rules that every worker is given. */
const SAFETY = {
  human_accept: false,
  xp_after_human_accept: true,
  agent_proof_only_env: 'NUVRO_AGENT_PROOF_ONLY=1',
  proof_ready_command: 'nuvro task ready <id> --verify "..." --result "..."',
  allowed_review_reward: 0,
}

/** Without a worktree it is a preview. */
export function bootPromptOf(
  tick: Tick,
  plan: TickPlan,
  inspection?: Inspection | null,
  learning: string[] = [],
) {
  const { goal, selection, score, worktree } = plan
  const next = { goalTitle: goal.goalTitle, target: selection.target, inspection }
  return composeBootPrompt({
    ...goalFacts(tick, plan),
    cwd: worktree?.project_path,
    sourceRoot: tick.root,
    newer: worktree?.newer_commits ? { head: worktree.base_head, count: worktree.newer_commits } : null,
    keepWorking: tick.options.keepWorking && !score,
    wallSeconds: tick.options.maxWallSeconds,
    scoreGated: score !== null,
    handoff: tick.handoff,
    cloudLines: plan.cloudLines,
    continuityLines: [...memberContinuityLines(plan.previous, next), ...selection.notice_lines, ...learning],
  })
}

export const liveProofPromptOf = (tick: Tick, plan: TickPlan): string | null =>
  tick.options.liveProof
    ? composeLiveProofPrompt({ ...goalFacts(tick, plan), cwd: tick.root, engine: plan.engine.brain.agent })
    : null

/** What every end after the wake starts from. */
export function basePayload(tick: Tick, plan: TickPlan, status: OperateStatus, run: Partial<TickFacts> = {}) {
  const { options, handoff } = tick
  const { goal, selection, verdict, wakeReceipt, worktree } = plan
  const { agent, model, modelSource } = plan.engine.brain
  const proofWarnings =
    wakeReceipt.exists === false
      ? [{ code: 'wake_receipt_missing', path: wakeReceipt.path, absolute_path: wakeReceipt.absolute_path }]
      : []
  const wakeJson = plan.forcedWake?.json ?? plan.wake.json
  return {
    keep_working: options.keepWorking,
    max_wall_seconds: options.maxWallSeconds,
    brain: { agent, model, model_source: modelSource },
    ...(handoff && { handoff: { id: handoff.id, from: handoff.from } }),
    prime: plan.prime ?? { skipped: true, reason: 'no-prime' },
    wake: wakeRecord(plan),
    active_goal: goal.goal && {
      id: goal.goal.id ?? null,
      title: goal.goalTitle,
      source: goal.goal.source ?? null,
    },
    next_step: selection.target,
    proposed_next_step: goal.proposedNextStep || null,
    selected_target: selection.target,
    proof_target: goal.proofTarget,
    stop_rule: goal.stopRule,
    proof_warnings: proofWarnings,
    needs_user: verdict.needsUser,
    ask: verdict.ask,
    safety: SAFETY,
    composed_prompt: bootPromptOf(tick, plan),
    live_proof: options.liveProof,
    live_proof_prompt: liveProofPromptOf(tick, plan),
    execution_worktree: worktree && executionWorktreeRecord(worktree),
    ...buildMemberSelfImprovement({
      ...goalFacts(tick, plan),
      mode: tick.mode,
      status,
      wakeJson,
      proofWarnings,
      ...run,
    }),
    status,
  }
}

const goalFacts = ({ member }: Tick, { goal, selection, verdict }: TickPlan) => ({
  member,
  goalTitle: goal.goalTitle,
  nextStep: selection.target,
  selectedTarget: selection.target,
  proofTarget: goal.proofTarget,
  stopRule: goal.stopRule,
  ask: verdict.ask,
})

function wakeRecord({ wake, wakeReceipt, verdict, bypass, forcedWake }: TickPlan) {
  const { answer } = readWake(wake)
  return {
    ok: wake.ok,
    decision: textOf(answer.decision) || null,
    reason: textOf(answer.reason) || null,
    ...(verdict.hasFailed && {
      exit_status: wake.status,
      error: wake.error,
      stderr_tail: wake.stderr.slice(-600) || null,
      cause: wakeFailureCause(wake),
    }),
    receipt: wakeReceipt.path,
    receipt_path: wakeReceipt.path,
    receipt_absolute_path: wakeReceipt.absolute_path,
    receipt_exists: wakeReceipt.exists,
    dirty_bypass: bypass && {
      allowed: bypass.allow,
      code: bypass.code,
      source: bypass.source,
      dirty_paths: bypass.in_scope,
      blocked_paths: bypass.blocked,
    },
    resolved: forcedWake?.receipt ?? null,
  }
}
