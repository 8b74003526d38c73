/**
 * When a member who keeps working starts its next run. A scheduled check starts one unless money or a row of failures
 * forbids it; a run follows another at once only for a new request or after a durable change, so that a run which keeps
 * failing can't restart itself.
 */

import { MINUTE_MS } from '../../base/durations'
import type { BudgetHold } from '../spend/spendPolicy'
import type { KeepWorkingOutcome, KeepWorkingState } from './keepWorkingRecord'
import { hasNewSteeringItem } from './steering'

export const KEEP_WORKING_MAX_WALL_SECONDS = 21_600
const KEEP_WORKING_BACKOFF_AFTER = 3
const KEEP_WORKING_BACKOFF_MAX_MINUTES = 240
/** Checks fall on a fixed grid, and the failed run itself used up minutes of the wait. */
const KEEP_WORKING_BACKOFF_GRACE_MS = 300_000

export interface KeepWorkingBackoff {
  reason: string
  waitMinutes: number
  until: string
}

export interface KeepWorkingDecision {
  action: 'off' | 'observe' | 'hold' | 'start'
  reason: string
  code?: string
  until?: string | null
  budgetHold?: BudgetHold
  backoff?: KeepWorkingBackoff
  retryAfterHold?: true
}

/** The facts that both decisions need. */
export interface Standing {
  on: boolean
  hasActiveRun: boolean
  keepWorking: KeepWorkingState
  steeringItems: readonly string[]
  budgetHold: BudgetHold | null
}

export function decideKeepWorkingTick(
  facts: Standing & { intervalMinutes: number; now: number },
): KeepWorkingDecision {
  const { keepWorking, steeringItems, intervalMinutes, now } = facts
  const barred = whatBarsAnyStart(facts)
  if (barred) return barred

  const backoff = keepWorkingBackoff(keepWorking, intervalMinutes, now)
  if (backoff && now < dueAt(backoff) && !hasNewSteeringItem(keepWorking.steeringSeen, steeringItems)) {
    const { reason, until } = backoff
    return { action: 'hold', reason, code: 'failure_backoff', until, backoff }
  }
  const pause = keepWorkingHoldReason(facts)
  return pause
    ? { action: 'start', reason: `trying again after: ${pause}`, retryAfterHold: true }
    : { action: 'start', reason: 'ready for the next run' }
}

/** When a run has closed, and `keepWorking` already knows of it. */
export function decideKeepWorkingNextRun(
  facts: Standing & { effectiveKind: KeepWorkingOutcome['kind'] | null; steeringAtStart: readonly string[] },
): KeepWorkingDecision {
  const barred = whatBarsAnyStart(facts)
  if (barred) return barred
  if (hasNewSteeringItem(facts.steeringAtStart, facts.steeringItems))
    return { action: 'start', reason: 'person steering' }
  const pause = keepWorkingHoldReason(facts)
  if (pause) return { action: 'hold', reason: pause }
  return facts.effectiveKind === 'progress'
    ? { action: 'start', reason: 'useful change, next piece of work' }
    : { action: 'hold', reason: 'next scheduled check decides' }
}

/** The time of the first check, from `nextTickAt` on, that may start a run. */
export function firstCheckThatStarts(record: KeepWorkingState, intervalMinutes: number, nextTickAt: number) {
  const backoff = keepWorkingBackoff(record, intervalMinutes, nextTickAt)
  const intervalMs = intervalMinutes * MINUTE_MS
  const held = backoff ? Math.ceil((dueAt(backoff) - nextTickAt) / intervalMs) : 0
  return nextTickAt + Math.max(0, held) * intervalMs
}

function whatBarsAnyStart({ on, hasActiveRun, budgetHold }: Standing): KeepWorkingDecision | null {
  if (!on) return { action: 'off', reason: 'switch is off' }
  if (hasActiveRun) return { action: 'observe', reason: 'run in flight' }
  if (!budgetHold) return null
  const until = 'until' in budgetHold ? budgetHold.until : null
  return { action: 'hold', reason: budgetHold.reason, code: budgetHold.code, until, budgetHold }
}

const keepWorkingHoldReason = ({ keepWorking, steeringItems }: Standing) =>
  hasNewSteeringItem(keepWorking.steeringSeen, steeringItems) ? null : keepWorking.pausedReason

/** How long a run waits after `streak` failures in a row. */
export function restMinutes(streak: number, intervalMinutes: number): number {
  if (streak < KEEP_WORKING_BACKOFF_AFTER) return 0
  const doubled = Math.max(1, intervalMinutes) * 2 ** (streak - KEEP_WORKING_BACKOFF_AFTER + 1)
  return Math.min(KEEP_WORKING_BACKOFF_MAX_MINUTES, doubled)
}

/** A failure that ended after `now` was noted while the clock was ahead: nobody knows how long ago that was. */
function keepWorkingBackoff(
  record: KeepWorkingState,
  intervalMinutes: number,
  now: number,
): KeepWorkingBackoff | null {
  const { failStreak, lastOutcomeAt } = record
  const endedAt = Date.parse(lastOutcomeAt)
  const waitMinutes = restMinutes(failStreak, intervalMinutes)
  if (waitMinutes === 0 || !(endedAt <= now)) return null
  return {
    reason: `the last ${failStreak} runs failed, so the next try waits ${waitMinutes} minutes`,
    waitMinutes,
    until: new Date(endedAt + waitMinutes * MINUTE_MS).toISOString(),
  }
}

const dueAt = ({ until }: KeepWorkingBackoff) => Date.parse(until) - KEEP_WORKING_BACKOFF_GRACE_MS
