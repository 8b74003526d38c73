/** The two moments at which a member's next run is decided: a scheduled check, and the close of a run. */
import type { AlwaysOnTimer } from '../../application/requests/runs'
import { ignoreFailure } from '../../base/async/outcomes'
import { clockTime } from '../../base/text/timeTexts'
import { limitFromReceipt } from '../../members/brain/engineHolds'
import type { MemberRunChat } from '../../members/runChat/controller'
import type { NextRun } from '../../members/runChat/nextRunText'
import { damagedFileNote } from '../damagedFiles'
import { projectedBudgetHold } from '../spend/spendLedger'
import { keepWorkingStateOf } from './keepWorkingRecord'
import type { ClosedRun, KeepWorkingRuns, Member, TickResult } from './keepWorkingRun'
import { type MemberRows, readMemberRow } from './memberRows'
import {
  decideKeepWorkingNextRun,
  decideKeepWorkingTick,
  firstCheckThatStarts,
  type KeepWorkingDecision,
} from './policy'
import type { AlwaysOnTelemetry } from './runTelemetry'
import { readMemberSteeringItems } from './steering'

const DIED_SILENTLY = { status: 'failed', reason: 'exit_before_report' }

export interface ChecksNeeds {
  armedLoop: (root: string, slug: string) => AlwaysOnTimer | undefined
  disarm: (root: string, slug: string) => void
  workRuns: KeepWorkingRuns
  rows: MemberRows
  telemetry: AlwaysOnTelemetry
  ensureAlwaysOnMemberMission: (root: string, slug: string) => Promise<unknown>
  postMemberNote: (root: string, slug: string, text: string, kind: string) => Promise<unknown>
  postNextRun: MemberRunChat['postNextRun']
  now: () => number
}

export function createChecks(needs: ChecksNeeds) {
  const { armedLoop, workRuns, rows, telemetry, now } = needs

  async function runMemberAlwaysOnTick(member: Member): Promise<TickResult> {
    const { root, slug } = member
    if (!(await readMemberRow(root, slug)).on) {
      needs.disarm(root, slug)
      return { ok: false, code: 'off', error: 'always-on loop is off' }
    }
    const result = workRuns.alreadyRunning(member) ?? (await startOrHold(member))
    await rows.recordMemberAlwaysOnTick(root, slug, result)
    return result
  }

  async function startOrHold(member: Member): Promise<TickResult> {
    const { root, slug } = member
    // Without a mission the run asks for one, and the desk shows that.
    await ignoreFailure(() => needs.ensureAlwaysOnMemberMission(root, slug))
    const standing = await readStanding(member)
    const decision = decideKeepWorkingTick({ ...standing, now: now() })
    if (decision.action === 'off') return { ok: true, code: 'off' }
    if (decision.action === 'hold') return hold(member, decision)

    const result = await start(member)
    if (!result.ok) {
      await rows.recordFailedStart(
        root,
        slug,
        result.error || 'Work engine could not start',
        standing.steeringItems,
      )
      await postMemberAlwaysOnNextLine(member, { startError: result.error || 'the work did not launch' })
    }
    return result
  }

  async function hold({ root, slug }: Member, decision: KeepWorkingDecision): Promise<TickResult> {
    const { until = null, backoff, code } = decision
    const reason = (code && (await damagedFileNote(root, slug, code))) || decision.reason
    telemetry.held(backoff ? 'failure_backoff' : 'budget_hold')
    const note = `I am holding for now: ${reason}${until ? ` I can try again after ${clockTime(Date.parse(until))}.` : ''}`
    if (!backoff) await ignoreFailure(() => needs.postMemberNote(root, slug, note, 'member_budget_note'))
    return { ok: true, code: 'armed_waiting', reason, until }
  }

  const start = (member: Member, { isAfterLimit = false } = {}) =>
    workRuns.startKeepWorkingMemberRun(member, run => finishKeepWorkingRun(member, run, isAfterLimit))

  async function finishKeepWorkingRun(member: Member, run: ClosedRun, isAfterLimit: boolean): Promise<void> {
    const { root, slug } = member
    // When a run can't be written down, the next one is left to the timer.
    const next = await continueKeepWorkingAfterClose(member, run).catch(() => null)
    if (isUnderWay(next?.result)) return

    const limit = limitFromReceipt(run.receipt, now())
    if (limit) await ignoreFailure(() => rows.recordEngineLimit(root, slug, limit))
    // The script now takes its fallback engine. Once only: with that at its limit too, runs would chase each other.
    const mayFallBack = limit && limit.engine !== 'nuvro' && !isAfterLimit && !next?.budgetHold
    if (mayFallBack && isUnderWay(await start(member, { isAfterLimit: true }).catch(() => undefined))) return

    const startError = next?.result?.ok === false ? next.result.error : undefined
    await postMemberAlwaysOnNextLine(member, { outcome: run.outcome, startError })
  }

  async function continueKeepWorkingAfterClose(
    member: Member,
    { receipt, outcome, steeringAtStart }: ClosedRun,
  ): Promise<KeepWorkingDecision & { result?: TickResult }> {
    const { root, slug } = member
    const record = receipt ?? (outcome?.status === 'failed' ? DIED_SILENTLY : null)
    const effectiveKind = await rows.recordMemberAlwaysOnOutcome(root, slug, record, steeringAtStart)
    const standing = await readStanding(member)
    const on = standing.on && armedLoop(root, slug) !== undefined
    const decision = decideKeepWorkingNextRun({ ...standing, on, effectiveKind, steeringAtStart })
    if (decision.action !== 'start') return decision
    const result = await start(member)
    await rows.recordMemberAlwaysOnTick(root, slug, result)
    return { ...decision, result }
  }

  async function readStanding(member: Member) {
    const { root, slug } = member
    const [{ on, keepWorking, intervalMinutes }, steeringItems, budgetHold] = await Promise.all([
      readMemberRow(root, slug),
      readMemberSteeringItems(root, slug),
      // The script asks the ledger again before it spends.
      projectedBudgetHold(root, slug, now()).catch(() => null),
    ])
    const hasActiveRun = workRuns.alreadyRunning(member) !== null
    return {
      on,
      hasActiveRun,
      keepWorking: keepWorkingStateOf(keepWorking),
      intervalMinutes,
      steeringItems,
      budgetHold,
    }
  }

  /** Says in the desk when the next try comes. */
  async function postMemberAlwaysOnNextLine(member: Member, last: Pick<NextRun, 'outcome' | 'startError'>) {
    const { root, slug } = member
    const row = await readMemberRow(root, slug)
    const loop = armedLoop(root, slug)
    if (!row.on || !loop || workRuns.alreadyRunning(member)) return
    const record = keepWorkingStateOf(row.keepWorking)
    const nextAt = firstCheckThatStarts(record, loop.intervalMinutes, loop.nextTickAt)
    await needs.postNextRun({ root, slug, ...last, nextAt, noChangeStreak: record.noProgressCount })
  }

  return { runMemberAlwaysOnTick }
}

const isUnderWay = (start?: TickResult) => start?.ok === true && start.code !== 'off'
