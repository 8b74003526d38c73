/** Whether the tool's answers let a tick go on to its engine. */
import { firstText, recordOf, textOf } from '../../base/json/fields'
import { isMemberScopeDirtyWaitReason } from './dirtyBypass'
import { type RunNuvro, type ToolRun, wakeArgs } from './runNuvro'
import { wakeLine } from './wakePlan'

const OPEN_EXPERIMENT = 'open_experiment_'

export interface WakeHold {
  status: 'failed' | 'needs_user' | 'stopped' | 'waiting'
  reason: string
}

export interface WakeFacts {
  primeJson: unknown
  wake: ToolRun
  /** The uncommitted files that the wake waits on are all routine. */
  isBypassed: boolean
  /** The tick will have a worktree of its own. */
  mayWrite: boolean
  hasHandoff: boolean
  lacksScoreTarget: boolean
}

export type WakeVerdict = ReturnType<typeof judgeWake>
export type ForcedWake = Awaited<ReturnType<typeof resolveDirtyScopeWake>>

export function readWake({ json }: ToolRun) {
  const answer = recordOf(json)
  const decision = wakeLine(answer.decision).toLowerCase()
  return {
    answer,
    decision,
    reason: wakeLine(answer.reason),
    asksPerson: answer.needs_user === true || decision === 'ask',
    receiptPath: firstText(answer, ['receipt_path', 'receiptPath']).trim() || null,
  }
}

export function judgeWake({
  primeJson,
  wake,
  isBypassed,
  mayWrite,
  hasHandoff,
  lacksScoreTarget,
}: WakeFacts) {
  const { answer, decision, reason, asksPerson } = readWake(wake)
  const prime = recordOf(primeJson)
  const isResolvedByIsolation = mayWrite && decision === 'wait' && isMemberScopeDirtyWaitReason(reason)
  const holdsOnWait = decision === 'wait' && !isBypassed && !isResolvedByIsolation
  const needsUser =
    prime.needs_user === true || asksPerson || (holdsOnWait && reason.startsWith(OPEN_EXPERIMENT))
  const hasFailed = !wake.ok || !decision

  const holds: [applies: boolean, hold: WakeHold][] = [
    [hasFailed, { status: 'failed', reason: 'wake_failed' }],
    [needsUser, { status: 'needs_user', reason: 'blocked_on_human_ask' }],
    [decision === 'stop', { status: 'stopped', reason: 'wake_said_stop' }],
    [lacksScoreTarget, { status: 'waiting', reason: 'no_product_score_target' }],
    [holdsOnWait, { status: 'waiting', reason: 'wake_said_wait' }],
  ]
  const asks = [
    answer.ask,
    prime.needs_user === true && prime.ask,
    holdsOnWait && `Resolve the wake blocker before rerunning: ${reason || 'wake returned wait'}.`,
    'Answer the wake ask before rerunning.',
  ]
  return {
    hold: (!hasHandoff && holds.find(([applies]) => applies)?.[1]) || null,
    hasFailed,
    needsUser,
    ask: (needsUser && asks.map(wakeLine).find(Boolean)) || null,
    isResolvedByIsolation,
  }
}

/** The decision that the member's own uncommitted files were hiding. */
export async function resolveDirtyScopeWake(runNuvro: RunNuvro, member: string) {
  const run = await runNuvro('wake-resolved', wakeArgs(member, true))
  const { answer, decision, reason, asksPerson, receiptPath } = readWake(run)
  const needs_human = asksPerson || reason.startsWith(OPEN_EXPERIMENT)
  const given = (name: string) => textOf(answer[name]) || null
  return {
    ok: run.ok,
    actionable: run.ok && !needs_human && !['', 'wait', 'stop'].includes(decision),
    needs_human,
    decision: decision || null,
    reason: reason || null,
    json: answer,
    receipt: {
      command: run.command,
      ok: run.ok,
      status: run.status,
      decision: given('decision'),
      reason: given('reason'),
      needs_user: answer.needs_user === true,
      ask: given('ask'),
      next_command: given('next_command'),
      receipt_path: receiptPath,
      error: run.error,
    },
  }
}

export function forcedWakeHold({ ok, needs_human, decision, reason }: ForcedWake): WakeHold {
  if (!ok) return { status: 'failed', reason: 'resolved_wake_failed' }
  const quiet = decision === 'stop' ? 'stopped' : 'waiting'
  return { status: needs_human ? 'needs_user' : quiet, reason: reason ?? 'wake_said_wait' }
}
