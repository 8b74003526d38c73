/** A start of an engine may cost what is left of the member's limit for today, and no more. */
import { messageOf } from '../../../base/errors'
import type { AgentResult, LaneRequest } from '../../lanes'
import { subscriptionOf } from '../../spend/generalLimit'
import { hoursBegun } from '../../spend/spendBook'
import { hoursLeftToday, type Reservation, reserveSpend, settleSpend } from '../../spend/spendLedger'
import { accountingHold, type BudgetHold } from '../../spend/spendPolicy'
import type { Agent } from '../command/brain'
import type { Tick } from '../tick'

/** These engines end when the money is used up. The others get as many hours as it buys. */
const KEEPS_TO_BUDGET: Agent[] = ['claude']
const HOUR_SECONDS = 3600

export interface PaidStart {
  agent: Agent
  attemptId: string
  maxWallSeconds: number
}

const isEstimated = (agent: Agent) => subscriptionOf(agent) !== undefined

/** The tick's wall, or less: an engine plans its work by the time that it is told. */
export async function paidWallSeconds({ root, member, options }: Tick, agent: Agent): Promise<number> {
  if (KEEPS_TO_BUDGET.includes(agent)) return options.maxWallSeconds
  const hours = await hoursLeftToday(root, member, isEstimated(agent))
  // With 0 hours left, the reservation refuses and says why.
  return Math.min(options.maxWallSeconds, (hours || Number.POSITIVE_INFINITY) * HOUR_SECONDS)
}

export async function spawnPaid(
  { root, member, lease, worker }: Pick<Tick, 'root' | 'member' | 'lease' | 'worker'>,
  { agent, attemptId, maxWallSeconds }: PaidStart,
  spawn: (limits: Pick<LaneRequest, 'maxWallSeconds' | 'budgetUsd'>) => Promise<AgentResult>,
): Promise<AgentResult | BudgetHold> {
  const keepsToBudget = KEEPS_TO_BUDGET.includes(agent)
  const reservation = await reserveSpend(root, member, attemptId, undefined, {
    estimated: isEstimated(agent),
    hours: keepsToBudget ? Number.POSITIVE_INFINITY : maxWallSeconds / HOUR_SECONDS,
  }).catch(error => accountingHold('accounting_unreadable', messageOf(error)))
  if (reservation.hold) return reservation
  // The lease may not have looked since. A stopped worker starts nothing.
  if (lease?.isStopped()) worker.stopWorkerChild()

  const result = await spawn(limitsOf(reservation, keepsToBudget, maxWallSeconds))
  // A reservation that can't be settled stays counted, which errs on the safe side.
  await settleSpend(root, member, attemptId, costOf(result, reservation)).catch(() => {})
  return result
}

function limitsOf({ isLimited, reservedUsd, hourUsd }: Reservation, keepsToBudget: boolean, wall: number) {
  if (!isLimited) return { maxWallSeconds: wall }
  return keepsToBudget
    ? { maxWallSeconds: wall, budgetUsd: reservedUsd }
    : { maxWallSeconds: Math.min(wall, (reservedUsd / hourUsd) * HOUR_SECONDS) }
}

/** An engine that doesn't tell its cost counts by the hours that it has begun. */
function costOf(run: AgentResult, { isLimited, reservedUsd, hourUsd }: Reservation): number {
  if (run.start_failed) return 0
  const byHours = hourUsd * hoursBegun(Date.parse(run.finishedAt) - Date.parse(run.startedAt))
  return run.cost_usd ?? (isLimited ? Math.min(reservedUsd, byHours) : byHours)
}
