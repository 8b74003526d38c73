/** A member's keep-working switch with every field in place. It is shown and stored in this shape. */
import type { MemberSpendStatus, ProjectMemberAlwaysOnState } from '../../../types'
import { finiteNumber, hasText, numberOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { readDailyCapUsd } from '../../memberRuns/dailyCap'
import { cleanFieldOrNull, firstValue } from './cleanFields'

export const DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES = 15
const MINUTES_OF_A_DAY = 1440

export function normalizeMemberAlwaysOnState(value: unknown): ProjectMemberAlwaysOnState {
  const state = recordOf(value)
  const text = (...names: string[]) => cleanFieldOrNull(state, ...names)
  const pid = aboveZero(numberOf(state.desktopSchedulerPid))
  const noProgressCount = finiteNumber(firstValue(state, 'noProgressCount', 'no_progress_count'))
  return {
    on: state.on === true,
    enabledAt: text('enabledAt'),
    enabledBy: text('enabledBy'),
    continuousChoice: state.continuousChoice || null,
    workingSince: aboveZero(numberOf(state.workingSince)),
    intervalMinutes: intervalOf(state.intervalMinutes) ?? DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES,
    desktopSchedulerPid: Number.isInteger(pid) ? pid : null,
    lastTickAt: text('lastTickAt', 'last_tick_at'),
    lastError: text('lastError', 'last_error'),
    running: state.running === true,
    noProgressCount: aboveZero(noProgressCount) ?? 0,
    lastOutcomeKey: text('lastOutcomeKey', 'last_outcome_key'),
    lastOutcomeAt: text('lastOutcomeAt', 'last_outcome_at'),
    pausedReason: text('pausedReason', 'paused_reason'),
    keepWorking: isRecord(state.keepWorking) ? state.keepWorking : null,
    engineLimit: engineLimitOf(state.engineLimit),
    dailyCapUsd: readDailyCapUsd(state.dailyCapUsd).usd ?? null,
    reservationUsd: readDailyCapUsd(finiteNumber(state.reservationUsd)).usd ?? null,
    spend: isSpendStatus(state.spend) ? state.spend : null,
    agentSupported: state.agentSupported === true,
    agentInstalled: state.agentInstalled === true,
  }
}

/** The interval to store when the switch is set: the one asked for, else the one it has. */
export function resolveMemberAlwaysOnIntervalMinutes(
  requested: unknown,
  current: { intervalMinutes?: unknown } | null | undefined,
  fallback = DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES,
): number {
  const minutes = intervalOf(requested) ?? intervalOf(current?.intervalMinutes)
  return minutes === null ? fallback : Math.min(Math.max(minutes, 1), MINUTES_OF_A_DAY)
}

function engineLimitOf(value: unknown): ProjectMemberAlwaysOnState['engineLimit'] {
  const limit = recordOf(value)
  const engine = cleanFieldOrNull(limit, 'engine')
  return engine
    ? { engine, model: cleanFieldOrNull(limit, 'model'), at: cleanFieldOrNull(limit, 'at') }
    : null
}

/** An older version's record, through the backend, lacks half of it. */
const isSpendStatus = (value: unknown): value is MemberSpendStatus =>
  isRecord(value) && (value.ok === false || hasText(value.dayEndsAt))

const intervalOf = (value: unknown) => aboveZero(finiteNumber(value))

const aboveZero = (value: number | null) => (value !== null && value > 0 ? value : null)
