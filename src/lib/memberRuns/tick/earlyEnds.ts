/** The ends of a tick that never comes to an engine, in the order in which it meets them. */
import { modelSelectionOutcome } from '../../members/brain/engineHolds'
import type { ProviderWall } from '../failures/providerWall'
import { buildMemberSelfImprovement } from '../learning/selfImprovement'
import type { LeaseRefusal } from '../lease/operateLease'
import type { BudgetHold } from '../spend/spendPolicy'
import { readTargetBackoff } from '../target/targetRotation'
import { wakeFailureCause } from '../wake/runNuvro'
import { type ForcedWake, forcedWakeHold, type WakeHold } from '../wake/wakeDecision'
import { wakeLine } from '../wake/wakePlan'
import type { Cleanup } from '../worktree/cleanUpWorktree'
import { isolationFailureReason, whyNotIsolated } from '../worktree/isolationFailure'
import type { Isolation } from '../worktree/prepareWorktree'
import { executionWorktreeRecord } from '../worktree/worktreeRecord'
import type { ModelBlock } from './engineChoice'
import type { TickPlan } from './plan'
import { basePayload } from './planRecord'
import { endTick, receiptLine, type Tick, type TickEnd } from './tick'

const NOBODY_ASKED = { needs_user: false, ask: null }

export function unconfirmed(tick: Tick): TickEnd {
  const { member, mode, rerunCommand } = tick
  const outcome = {
    ok: false,
    status: 'blocked',
    reason: 'execute_requires_confirm_autonomy_policy',
    next_command: rerunCommand,
    ...buildMemberSelfImprovement({ member, mode, status: 'blocked' }),
  } as const
  return endTick(tick, outcome, [
    `Operate blocked for ${member}: execute requires --confirm-autonomy-policy.`,
    `Next: ${rerunCommand}`,
  ])
}

export function leaseRefused(tick: Tick, { reason }: LeaseRefusal): TickEnd {
  const status = reason === 'operator_stopped' ? 'stopped' : 'skipped'
  return endTick(tick, { ok: true, status, reason, ...NOBODY_ASKED, agent: null, execution_worktree: null }, [
    heldLine(tick, reason),
  ])
}

export const modelBlocked = (tick: Tick, block: ModelBlock): TickEnd =>
  endTick(tick, {
    keep_working: true,
    ok: true,
    status: 'waiting',
    reason: 'model_unavailable',
    rejected_model: block,
    preferred_engine_hold: null,
    needs_user: true,
    ask: modelSelectionOutcome(block.model).text,
    agent: null,
    next_model: null,
  })

export const restsForOthers = (tick: Tick): TickEnd =>
  endTick(
    tick,
    { ok: true, status: 'skipped', reason: 'switched_on_by_another', ...NOBODY_ASKED, agent: null },
    [heldLine(tick, 'it would use the credits of somebody who has not switched it on.')],
  )

/** It is ok even where the wake failed: it has told what a real tick would meet. */
export function dryRun(tick: Tick, plan: TickPlan): TickEnd {
  const { goal, selection, verdict } = plan
  const { status, reason } = verdict.hold ?? ({ status: 'planned', reason: 'dry_run_plan_ready' } as const)
  const base = basePayload(tick, plan, status)
  const next_command = afterTheAsk(tick, plan)
  return endTick(tick, { ...base, ok: true, reason, next_command }, [
    `Operate (dry-run): ${tick.member}`,
    `Goal: ${goal.goalTitle || '(none yet — will be primed/locked in the tick)'}`,
    `Next step: ${selection.target}`,
    verdict.ask && `Blocked on human ask: ${verdict.ask}`,
    `Composed agent prompt: ${base.composed_prompt.length} chars (see receipt).`,
    receiptLine(tick),
    `To run for real: ${next_command}`,
  ])
}

export function heldAtWake(tick: Tick, plan: TickPlan, { status, reason }: WakeHold): TickEnd {
  const { hasFailed, ask } = plan.verdict
  const outcome = {
    ...basePayload(tick, plan, status),
    ok: !hasFailed,
    reason,
    ...(hasFailed && { blocked_reason: `Wake failed: ${wakeFailureCause(plan.wake)}` }),
    next_command: afterTheAsk(tick, plan),
  }
  return endTick(tick, outcome, [heldLine(tick, `${status}.`), ask && `Ask: ${ask}`])
}

export function deferred(tick: Tick, plan: TickPlan, wall: ProviderWall): TickEnd {
  const outcome = {
    ...basePayload(tick, plan, 'deferred'),
    ok: true,
    reason: wall.class,
    agent_started: false,
    provider_wall: wall,
    next_command: `Provider wall (${wall.class}) is active; a later tick retries on its own after ${wall.until}.`,
  }
  return endTick(tick, outcome, [`Operate deferred for ${tick.member}: ${wall.class} until ${wall.until}.`])
}

export function isolationFailed(
  tick: Tick,
  plan: TickPlan,
  failure: Extract<Isolation, { ok: false }>,
): TickEnd {
  const base = basePayload(tick, plan, 'failed')
  const [reason, { error }] = [isolationFailureReason(failure.code), failure]
  const outcome = {
    ...base,
    reflection: { ...base.reflection, summary: `${whyNotIsolated({ reason, error })}.` },
    ok: false,
    reason,
    error,
    execution_worktree: executionWorktreeRecord(failure),
    next_command: `Inspect the project git state, then re-run: ${tick.rerunCommand}`,
  }
  return endTick(tick, outcome, [
    `Operate failed for ${tick.member}: could not create an isolated checkout.`,
    failure.error && `Reason: ${failure.error}`,
  ])
}

export function forcedWakeHolds(
  tick: Tick,
  plan: TickPlan,
  wake: ForcedWake,
  cleanup: Cleanup | null,
): TickEnd {
  const { status, reason } = forcedWakeHold(wake)
  const ask = wake.needs_human
    ? wakeLine(wake.json.ask) || `Human review is waiting on: ${wake.reason ?? 'the resolved wake decision'}.`
    : null
  const outcome = {
    ...basePayload(tick, plan, status),
    ...worktreeAfter(plan, cleanup),
    ok: wake.ok,
    reason,
    needs_user: wake.needs_human,
    ask,
    target_backoff: readTargetBackoff(plan.previous),
    next_command: wakeLine(wake.json.next_command) || tick.rerunCommand,
  }
  return endTick(tick, outcome, [
    heldLine(tick, wake.needs_human ? 'blocked on a human ask.' : 'the resolved wake still says wait.'),
    ask && `Ask: ${ask}`,
  ])
}

export const stoppedBeforeRun = (tick: Tick, plan: TickPlan, cleanup: Cleanup | null): TickEnd =>
  endTick(tick, {
    ...basePayload(tick, plan, 'stopped'),
    ...worktreeAfter(plan, cleanup),
    ...NOBODY_ASKED,
    ok: true,
    reason: 'operator_stopped',
  })

export function budgetHold(tick: Tick, plan: TickPlan, hold: BudgetHold, cleanup: Cleanup | null): TickEnd {
  const outcome = {
    ...basePayload(tick, plan, 'budget_hold'),
    ...worktreeAfter(plan, cleanup),
    ...NOBODY_ASKED,
    ok: true,
    reason: hold.code,
    budget_hold: hold,
    agent_started: false,
    next_command: afterTheHold(tick, hold),
  }
  return endTick(tick, outcome, [heldLine(tick, `${hold.code}.`)])
}

const heldLine = ({ member }: Tick, why: string) => `Operate held for ${member}: ${why}`

const afterTheAsk = ({ rerunCommand }: Tick, { verdict: { hold, ask } }: TickPlan) =>
  hold && ask ? `${ask} Then re-run: ${rerunCommand}` : rerunCommand

function afterTheHold({ rerunCommand }: Tick, hold: BudgetHold): string {
  if (hold.code !== 'budget_exceeded') return `Fix the spend accounting, then re-run: ${rerunCommand}`
  return hold.until ? `Spend cap holds until ${hold.until}; the next tick retries on its own.` : hold.reason
}

const worktreeAfter = ({ worktree }: TickPlan, cleanup: Cleanup | null) => ({
  execution_worktree: worktree && executionWorktreeRecord(worktree, null, cleanup),
})
