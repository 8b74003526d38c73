/**
 * A provider that refused the last run will refuse the next until its reset, so a tick defers instead of paying for the
 * same failure. The latch has no state: each deferred receipt hands the wall to the next tick.
 */

import { HOUR_MS } from '../../base/durations'
import { type Fields, numberOf, recordOf, textOf } from '../../base/json/fields'
import {
  classifyAgentFailure,
  FAILURE_CLASSES,
  type FailureClass,
  RATE_LIMIT,
  secondsNamedBy,
} from './failureClasses'

/** A provider that misstates its resets can't park a member for good. */
const LONGEST_WALL_MS = 4 * HOUR_MS
export const RESET_PHRASE = /resets? in (\d+) *(min(?:ute)?|sec(?:ond)?)s?\b/i

/**
 * The latest file is a merge of many ticks. Its wall speaks only while the newest of them deferred, and its engine's
 * words only when the newest failed.
 */
const STATUSES_WITH_A_WALL = ['deferred', 'failed', 'rate_limited', 'timed_out']

export interface ProviderWall {
  class: FailureClass
  first_seen: string
  until: string
  resets_in_seconds: number
  /** How many receipts in a row have carried it. */
  streak: number
}

/** The wall that stands before this tick's agent. Another engine's provider says nothing of it. */
export function providerWallFor(agent: string, previousReceipt: unknown, now?: number): ProviderWall | null {
  const recorded = textOf(recordOf(recordOf(previousReceipt).agent).engine)
  const isSameProvider = !recorded || recorded === agent || (recorded === 'antigravity' && agent === 'agy')
  return isSameProvider ? activeProviderWall(previousReceipt, now) : null
}

export function activeProviderWall(previousReceipt: unknown, now = Date.now()): ProviderWall | null {
  const receipt = recordOf(previousReceipt)
  if (!STATUSES_WITH_A_WALL.includes(textOf(receipt.status))) return null
  const carried = receipt.status === 'deferred' ? recordOf(receipt.provider_wall) : {}
  const failure = failureOf(receipt, now)
  const wallClass = FAILURE_CLASSES.find(name => name === carried.class) ?? failure.class
  if (!wallClass) return null

  const firstSeen = timeOf(carried.first_seen) ?? failure.at
  const resetsAt = timeOf(carried.until) ?? failure.resetsAt
  const end = Math.min(resetsAt ?? Number.POSITIVE_INFINITY, firstSeen + LONGEST_WALL_MS)
  if (now >= end) return null

  // Without a known reset it defers this one tick, and the next one tries the provider.
  const until = resetsAt === null ? now : end
  return {
    class: wallClass,
    first_seen: new Date(firstSeen).toISOString(),
    until: new Date(until).toISOString(),
    resets_in_seconds: Math.round((until - now) / 1000),
    streak: Number.isInteger(carried.streak) ? Number(carried.streak) + 1 : 1,
  }
}

function failureOf(receipt: Fields, now: number) {
  const agent = recordOf(receipt.agent)
  const words = [receipt.reason, agent.error, agent.stderr].map(textOf).filter(Boolean).join('\n')
  // A tick that failed before its engine leaves an older tick's `agent` standing, whose reset must not start anew.
  const at = Math.min(
    timeOf(receipt.finished_at) ?? now,
    timeOf(agent.finished_at) ?? Number.POSITIVE_INFINITY,
  )
  const seconds = numberOf(agent.rate_limit_resets_in_seconds) ?? secondsNamedBy(RESET_PHRASE, words)
  const wallClass: FailureClass | null =
    receipt.status === 'rate_limited' ? RATE_LIMIT : classifyAgentFailure(agent.engine || 'devin', words)
  return { class: wallClass, at, resetsAt: seconds === null ? null : at + seconds * 1000 }
}

const timeOf = (value: unknown): number | null => numberOf(Date.parse(textOf(value)))
