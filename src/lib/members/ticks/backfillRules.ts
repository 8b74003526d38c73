/** Opening a desk never replays a night of runs: at most the newest comes back, and only while it is news. */
import type { Message } from '../../../types'
import { HOUR_MS } from '../../base/durations'
import { finiteNumber, listOf } from '../../base/json/fields'

export const MEMBER_DESK_BACKFILL_MAX_AGE_MS = 6 * HOUR_MS

export const memberDeskBackfillSelection = <Candidate extends { ts: number }>(
  candidates: readonly Candidate[],
  { now = Date.now(), maxAgeMs = MEMBER_DESK_BACKFILL_MAX_AGE_MS } = {},
): Candidate[] =>
  listOf(candidates)
    .filter(candidate => candidate?.ts > 0 && now - candidate.ts <= maxAgeMs)
    .sort((one, other) => one.ts - other.ts)
    .slice(-1)

/** A chat in which the person never wrote starts clean. */
export function memberDeskBackfillAllowed(stored: readonly Message[], finishedAt: number): boolean {
  const personWroteAt = listOf(stored)
    .filter(message => message?.role === 'user')
    .reduce((latest, { createdAt }) => Math.max(latest, finiteNumber(createdAt) ?? 0), 0)
  return personWroteAt > 0 && finishedAt > personWroteAt
}
