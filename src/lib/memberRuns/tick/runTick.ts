/** One tick from top to bottom. Everything that can hold it comes before the reservation, so a held tick spends nothing. */
import { createMemberActivity } from '../activity/memberActivity'
import { damagedFileNote } from '../damagedFiles'
import { acquireOperateLease } from '../lease/operateLease'
import { writeOperatePayload } from '../receipt/writePayload'
import { checkoutLockPath } from '../worktree/ownership'
import type { Brain } from './command/brain'
import * as ends from './earlyEnds'
import { chooseEngine, type EngineChoice } from './engineChoice'
import { wouldCostOthers } from './othersCredits'
import { planTick, type TickPlan, withForcedWake, withScoreOfCopy } from './plan'
import { finishRun } from './run/finishRun'
import { paidWallSeconds } from './run/paidRun'
import { prepareRun } from './run/prepareRun'
import { runEngine } from './run/runEngine'
import { type Tick, type TickEnd, tellPhase } from './tick'
import { isolate, releaseWorktree } from './workspace'

export async function runTick(tick: Tick, brain: Brain): Promise<TickEnd> {
  const end = await admit(tick, brain)
  const damage = await damagedFileNote(tick.root, tick.member, end.payload.reason)
  const report = damage ? { ...end.payload, blocked_reason: damage } : end.payload
  tick.activity?.finish(report)
  const payload = await tick.finishFirst(writeOperatePayload(tick, report))
  await end.afterReceipt?.()
  return { payload, lines: end.lines }
}

/** May this tick run at all, and on which engine? */
async function admit(tick: Tick, asked: Brain): Promise<TickEnd> {
  const { root, member, options, receiptPath } = tick
  if (options.execute && !options.confirmed) return ends.unconfirmed(tick)

  if (tick.mayWrite) {
    const { maxWallSeconds } = options
    const lease = await acquireOperateLease({
      root,
      member,
      maxWallSeconds,
      checkoutLock: await checkoutLockPath(tick.git, root, member),
      onStop: tick.worker.stopWorkerChild,
    })
    if (!lease.acquired) return ends.leaseRefused(tick, lease)
    tick.lease = lease
  }

  const engine = await chooseEngine(tick, asked)
  if (engine.modelBlock) return ends.modelBlocked(tick, engine.modelBlock)
  if (await wouldCostOthers(tick, engine)) return ends.restsForOthers(tick)

  if (tick.lease) {
    const { agent, model, devinModel } = engine.brain
    const shown = { engine: agent, model: agent === 'devin' ? devinModel : model }
    tick.activity = createMemberActivity({
      root,
      member,
      receiptPath,
      runId: tick.lease.lease.run_id,
      ...shown,
    })
    tellPhase(tick, 'Choosing the next useful task.')
  }
  return wakeUp(tick, engine)
}

/** Is there work for it, and a place to do it? */
async function wakeUp(tick: Tick, engine: EngineChoice): Promise<TickEnd> {
  let plan = await planTick(tick, engine)
  if (!tick.options.execute) return ends.dryRun(tick, plan)
  if (plan.verdict.hold) return ends.heldAtWake(tick, plan, plan.verdict.hold)
  if (plan.wall) return ends.deferred(tick, plan, plan.wall)
  if (!tick.mayWrite) return work(tick, plan)

  const worktree = await isolate(tick, plan)
  if (!worktree.ok) return ends.isolationFailed(tick, plan, worktree)
  plan = { ...plan, worktree }

  if (plan.verdict.isResolvedByIsolation) {
    plan = await withForcedWake(tick, plan)
    if (plan.forcedWake?.actionable === false && !tick.handoff)
      return ends.forcedWakeHolds(tick, plan, plan.forcedWake, await releaseWorktree(tick, plan))
  }
  return work(tick, await withScoreOfCopy(tick, plan, worktree.project_path))
}

async function work(tick: Tick, plan: TickPlan): Promise<TickEnd> {
  const maxWallSeconds = await paidWallSeconds(tick, plan.engine.brain.agent)
  tick.options = { ...tick.options, maxWallSeconds }
  const run = await prepareRun(tick, plan)
  if (tick.lease?.isStopped()) return ends.stoppedBeforeRun(tick, plan, await releaseWorktree(tick, plan))

  const result = await runEngine(tick, plan, run)
  if (!('hold' in result)) return finishRun(tick, plan, run, result)
  // A member's own worktree waits for the next tick. A score's copy is never resumed, and would only pile up.
  return ends.budgetHold(tick, plan, result, plan.score ? await releaseWorktree(tick, plan) : null)
}
