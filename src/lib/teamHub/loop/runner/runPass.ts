/** One pass of the loop over one project: read, plan, act, leave a receipt. An action's failure never ends it. */
import { type ActionPlace, executeAction } from '../actions/executeAction'
import { actionErrorDetails } from '../actions/failures'
import { kickMemberOperateBatch } from '../actions/memberBatch'
import { writeReceipt } from '../receipts'
import type { ScriptHost } from '../scriptHost'
import { readLoopInputs } from './inputs'
import { planPass } from './planPass'
import type { LoopAction } from './types'

export const RUNNER = 'team-hub-loop-runner'

export interface PassOptions {
  projectPath: string
  execute: boolean
  autonomyConfirmed: boolean
  limit: number
  /** The moment that the model takes as now. */
  now?: string
  startedAt: number
  /** No action is started once this time has passed. */
  budgetMs: number
}

interface Outcome {
  /** Real work was done. A note on a task that was there already is none. */
  executed: boolean
  deferred?: true
  reason?: string
  ok?: false
  error?: string
  errorCode?: string | null
  skipped?: true
  skipReason?: string
  missionResult?: unknown
}

/** Answers the pass's summary. */
export async function runPass(options: PassOptions, host: ScriptHost) {
  const { projectPath, execute, autonomyConfirmed, limit, startedAt, budgetMs } = options
  const now = options.now ?? new Date(startedAt).toISOString()
  const { paths, projection, supervisor } = await readLoopInputs(projectPath)
  const plan = planPass({ projectPath, projection, supervisor, now, limit })

  const place = { projectPath, host, deadline: startedAt + budgetMs }
  const actions: (LoopAction & Outcome)[] = []
  for (const action of plan.actions)
    actions.push({ ...action, ...(execute ? await carryOut(action, place) : { executed: false }) })

  // With nothing due, the members look for work themselves; what they leave behind is due in a later pass.
  const executed = actions.filter(action => action.executed).length
  const wakesMembers = execute && executed === 0 && host.env.TEAM_HUB_LOOP_SKIP_MEMBER_OPERATE !== '1'
  const memberOperate = wakesMembers
    ? await kickMemberOperateBatch(projectPath, autonomyConfirmed, host)
    : null
  const batches = memberOperate?.kicked ? 1 : 0

  const result = {
    ok: true,
    mode: execute ? 'execute' : 'dry-run',
    autonomyConfirmed,
    budget_ms: budgetMs,
    elapsed_ms: Date.now() - startedAt,
    ...setbacksOf(actions),
    ...plan.counts,
    executedCount: executed + batches,
  }
  const receiptPath = await writeReceipt(projectPath, RUNNER, {
    ...result,
    ...paths,
    now,
    commanderSupervisorCandidateReport: plan.candidateReport,
    memberOperate,
    actions,
    skipped: plan.skipped,
  })
  return {
    ...result,
    runnableCount: result.runnableCount + batches,
    memberOperateKicked: memberOperate?.kicked ?? null,
    memberOperateReason: memberOperate && (memberOperate.kicked ? 'kicked' : memberOperate.reason),
    receiptPath,
  }
}

async function carryOut(action: LoopAction, place: ActionPlace): Promise<Outcome> {
  if (Date.now() >= place.deadline) return { executed: false, deferred: true, reason: 'tick budget spent' }
  try {
    const nothing = { taskRef: null, missionResult: null, workerLaunch: null, currentStepHandoff: null }
    return { ...nothing, ...(await executeAction(action, place)) }
  } catch (failure) {
    const { message, code, skipReason, missionResult } = actionErrorDetails(failure)
    const skip = skipReason && { skipped: true as const, skipReason }
    return { executed: false, ok: false, error: message, errorCode: code, missionResult, ...skip }
  }
}

function setbacksOf(actions: (LoopAction & Outcome)[]) {
  const deferredActions = actions.filter(action => action.deferred)
  const failedActions = actions.filter(action => action.ok === false && !action.skipped).map(failureOf)
  return {
    deferred_count: deferredActions.length,
    deferredActions,
    failedActionCount: failedActions.length,
    failedActions,
    skippedActions: actions
      .filter(action => action.skipped)
      .map(action => ({
        ...failureOf(action),
        skipReason: action.skipReason,
        goalLine: action.kind === 'loop_tick' ? action.goalLine : null,
      })),
  }
}

const failureOf = (action: LoopAction & Outcome) => ({
  executionId: action.executionId,
  missionId: action.kind === 'loop_tick' ? action.missionId : null,
  errorCode: action.errorCode,
  error: action.error,
})
