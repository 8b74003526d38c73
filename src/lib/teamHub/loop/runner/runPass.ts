/** One pass of the loop over one project: read, plan, act, leave a receipt. An action's failure never ends it. */
import { join } from 'node:path'
import { MINUTE_MS } from '../../../base/durations'
import { tellsOfMissingProgram } from '../../../base/errors'
import { type Holder, holderHasDied } from '../../../base/files/lock'
import { listOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { count } from '../../../base/lists'
import { withLock } from '../../../projects/ownFiles'
import { type ActionPlace, executeAction } from '../actions/executeAction'
import { actionErrorDetails } from '../actions/failures'
import { isStoppedSince, kickMemberOperateBatch } from '../actions/memberBatch'
import { writeReceipt } from '../receipts'
import type { ScriptHost } from '../scriptHost'
import { readLoopInputs } from './inputs'
import { planPass } from './planPass'
import { noteTurn, type Rests, readRests, restsUntil } from './rests'
import { ownerIsNoMember, tickOwner } from './tickOwner'
import { readTurns, takeTurn } from './turns'
import type { LoopAction, LoopTickAction } from './types'

export const RUNNER = 'team-hub-loop-runner'

/** Far longer than a pass. It matters only if a dead holder's process id was given anew. */
const PASS_LOCK_STALE_MS = 30 * MINUTE_MS
/** The most failures in a pass's answer, of which only so much is read. The receipt has them all. */
const MOST_TOLD = 10

export interface PassOptions {
  projectPath: string
  execute: boolean
  autonomyConfirmed: boolean
  /** The model's current time. */
  now?: string
  startedAt: number
  /** The most pieces of real work. */
  limit: number
  /** Missions that keep failing wait for a while. */
  letsRest: boolean
  /** No action is started once this time has passed. */
  budgetMs: number
}

interface Outcome {
  /** Real work was done. A note on an existing task doesn't count. */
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

/** Only one pass acts at a time, whoever has started it; another only tells what is due. Answers its summary. */
export async function runPass(options: PassOptions, host: ScriptHost) {
  if (!options.execute) return pass(options, host)
  const lock = join(options.projectPath, '.nuvro/state/team-hub-loop-pass.lock')
  const isStale = (holder: Holder) => holderHasDied(holder) || holder.ageMs > PASS_LOCK_STALE_MS
  const turn = await withLock(lock, { isStale }, () => pass(options, host))
  return turn.acquired ? turn.value : { ...(await pass({ ...options, execute: false }, host)), isBusy: true }
}

async function pass(options: PassOptions, host: ScriptHost) {
  const { projectPath, execute, autonomyConfirmed, limit, startedAt, budgetMs } = options
  const now = options.now ?? new Date(startedAt).toISOString()
  const { paths, projection, supervisor } = await readLoopInputs(projectPath)
  const turns = await readTurns(projectPath)
  const hasOwner = (tick: LoopTickAction) => tickOwner(tick, projectPath) !== undefined
  const rests = await readRests(projectPath)
  const restingUntil = (goal: string) => (options.letsRest ? restsUntil(rests.get(goal), startedAt) : null)
  const plan = planPass({ projectPath, projection, supervisor, now, turns, hasOwner, restingUntil })

  const tasks = listOf(projection?.tasks).filter(isRecord)
  const place = { projectPath, host, deadline: startedAt + budgetMs, tasks }
  const actions = execute
    ? await carryOut(plan.actions, limit, { ...place, startedAt }, turns, rests)
    : plan.actions.slice(0, limit).map(action => ({ ...action, executed: false }))

  // With nothing due, members look for work themselves. What they leave is due in a later pass.
  const executed = count(actions, action => action.executed)
  const wakesMembers = execute && executed === 0 && host.env.TEAM_HUB_LOOP_SKIP_MEMBER_OPERATE !== '1'
  const memberOperate = wakesMembers
    ? await kickMemberOperateBatch(projectPath, { autonomyConfirmed, askedAt: startedAt }, host)
    : null
  const batches = memberOperate?.kicked ? 1 : 0

  const setbacks = setbacksOf([
    ...actions,
    ...plan.withoutOwner.map(tick => ({ ...tick, ...failed(ownerIsNoMember(tick)) })),
    ...plan.resting.flatMap(tick => {
      const { error, errorCode } = rests.get(tick.goalLine) ?? {}
      return error ? { ...tick, executed: false, ok: false as const, error, errorCode } : []
    }),
  ])
  const result = {
    ok: true,
    mode: execute ? 'execute' : 'dry-run',
    autonomyConfirmed,
    budget_ms: budgetMs,
    elapsed_ms: Date.now() - startedAt,
    ...setbacks,
    ...plan.counts,
    selectedCount: actions.length,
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
  const failedActions = setbacks.failedActions.slice(0, MOST_TOLD)
  return {
    ...result,
    failedActions,
    skippedActions: setbacks.skippedActions.slice(0, MOST_TOLD - failedActions.length),
    runnableCount: result.runnableCount + batches,
    memberOperateKicked: memberOperate?.kicked ?? null,
    memberOperateReason: memberOperate && (memberOperate.kicked ? 'kicked' : memberOperate.reason),
    receiptPath,
  }
}

/** Until the limit is reached or the loop is stopped. Actions that fail, or are under way already, don't count. */
async function carryOut(
  offered: LoopAction[],
  limit: number,
  place: ActionPlace & Pick<PassOptions, 'startedAt'>,
  turns: Map<string, number>,
  rests: Rests,
): Promise<(LoopAction & Outcome)[]> {
  const tried: (LoopAction & Outcome)[] = []
  const left = () => limit - count(tried, ({ executed, deferred }) => executed || deferred === true)
  for (const action of offered) {
    if (left() <= 0 || (await isStoppedSince(place.projectPath, place.startedAt))) break
    if (Date.now() >= place.deadline) {
      tried.push({ ...action, executed: false, deferred: true, reason: 'tick budget spent' })
      continue
    }
    await takeTurn(place.projectPath, turns, action)
    const nothing = { taskRef: null, missionResult: null, workerLaunch: null, currentStepHandoff: null }
    const outcome: Outcome = await executeAction(action, place).then(
      done => ({ ...nothing, ...done }),
      failed,
    )
    tried.push({ ...action, ...outcome })
    if (isMissionTurn(action, outcome)) await noteTurn(place.projectPath, rests, action.goalLine, outcome)
  }
  return tried
}

/** False if the engine wasn't reached. */
const isMissionTurn = (action: LoopAction, { skipped, error = '' }: Outcome): action is LoopTickAction =>
  action.kind === 'loop_tick' && Boolean(action.missionId) && !skipped && !tellsOfMissingProgram(error)

function failed(failure: unknown): Outcome {
  const { message, code, skipReason, missionResult } = actionErrorDetails(failure)
  const skip = skipReason && { skipped: true as const, skipReason }
  return { executed: false, ok: false, error: message, errorCode: code, missionResult, ...skip }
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
