/** How an engine's run went, as one status and one reason, and what that means for the member's next ticks. */
import {
  type EngineHold,
  limitFromReceipt,
  unavailableMemberEngine,
} from '../../../members/brain/engineHolds'
import { classifyAgentFailure, compactAgentErrorReason } from '../../failures/failureClasses'
import type { EngineRun } from '../../receipt/agentRecord'
import type { OperateStatus } from '../../receipt/payload'
import type { Inspection } from '../../worktree/inspectWorktree'
import { type EngineChoice, isFastLane, type ModelBlock } from '../engineChoice'

export interface RunFacts {
  run: EngineRun
  isOperatorStop: boolean
  isLiveProof: boolean
  /** The worktree. */
  before: Inspection | null
  after: Inspection | null
}

export type RunVerdict = ReturnType<typeof classifyRun>

export function classifyRun({ run, isOperatorStop, isLiveProof, before, after }: RunFacts) {
  const isStopped = isOperatorStop || (!run.ok && run.stopped_early === true)
  const isRateLimited = typeof run.rate_limit_resets_in_seconds === 'number'
  const modelBlock: ModelBlock | null =
    run.modelRejected && !isStopped ? { model: run.model ?? '', at: run.finishedAt } : null
  const retainedWork = run.timed_out ? retainedWorkOf(before, after) : null
  const errorLine = compactAgentErrorReason(run.error) || `agent_exit_${run.status}`

  const outcomes: [applies: unknown, status: OperateStatus, reason: string][] = [
    [isOperatorStop, 'stopped', 'operator_stopped'],
    [isStopped, 'stopped', errorLine],
    [modelBlock, 'failed', 'model_unavailable'],
    [run.ok && isLiveProof, 'live_proof', 'agent_completed_read_only_live_proof'],
    [run.ok, 'operated', 'agent_completed_tick'],
    [run.timed_out, 'timed_out', retainedWork ? `${errorLine}; ${carriedWorkText(retainedWork)}` : errorLine],
    [isRateLimited, 'rate_limited', 'operate_rate_limited'],
  ]
  const [, status = 'failed', reason = errorLine] = outcomes.find(([applies]) => applies) ?? []
  const failureClass =
    run.ok || run.timed_out || isStopped
      ? null
      : classifyAgentFailure(run.engine, [run.error, run.stderr, run.output].join('\n'))
  return {
    ok: isOperatorStop || run.ok,
    status,
    reason,
    isStopped,
    modelBlock,
    failureClass,
    retainedWork,
    /** Only an end that says something of the work counts for its target. */
    countsForTarget: !isStopped && !modelBlock && !failureClass && status !== 'live_proof',
  }
}

/** What an automatic tick hands on to the next about its engine. A hold bears the receipt's time. */
export function engineMemory(engine: EngineChoice, run: EngineRun, verdict: RunVerdict, at: string) {
  const { brain, codexPlan, fallbackEnv, isAutomatic } = engine
  if (!isAutomatic) return {}
  const { modelBlock, isStopped } = verdict
  const saysNothing = fallbackEnv || isStopped || isFastLane(brain)
  const refusal = codexPlan &&
    modelBlock && { rejected: [...codexPlan.state.rejected, modelBlock.model], rejectedAt: modelBlock.at }
  return {
    ...(codexPlan && { always_on_codex: { ...codexPlan.state, ...refusal } }),
    preferred_engine_hold: saysNothing ? (engine.hold ?? null) : holdAfter(engine, run, verdict, at),
  }
}

function holdAfter(
  { brain }: EngineChoice,
  run: EngineRun,
  { status, modelBlock }: RunVerdict,
  at: string,
): EngineHold | null {
  const limit = limitFromReceipt({ ok: run.ok, status, agent: run, finished_at: at })
  if (limit || modelBlock || !unavailableMemberEngine(run)) return limit
  return { engine: brain.agent, model: brain.model, at, unavailable: true }
}

function retainedWorkOf(before: Inspection | null, after: Inspection | null) {
  if (!after?.ok || !after.produced) return null
  const earlier = before?.ok ? before : null
  return {
    verified: false,
    commits_ahead: after.commits_ahead,
    dirty_count: after.dirty_count,
    head_before: earlier?.head ?? null,
    head_after: after.head,
    commits_ahead_before: earlier?.commits_ahead ?? null,
    dirty_digest_before: earlier?.dirty_digest ?? null,
    dirty_digest_after: after.dirty_digest,
    changed_this_tick:
      earlier && (earlier.head !== after.head || earlier.dirty_digest !== after.dirty_digest),
  }
}

function carriedWorkText(work: NonNullable<ReturnType<typeof retainedWorkOf>>): string {
  const { commits_ahead, dirty_count, changed_this_tick } = work
  const evidence = [
    commits_ahead && `${commits_ahead} commit(s) ahead of base`,
    dirty_count && `${dirty_count} uncommitted file(s)`,
  ]
  const age = changed_this_tick ? 'new this tick' : 'carried over from earlier ticks'
  const movement = changed_this_tick === null ? 'movement unknown' : age
  return `member branch carries ${evidence.filter(Boolean).join(', ') || 'produced work'} (${movement})`
}
