/** The two ways through a batch: a fixed selection side by side, or one by one to whoever has something to do. */
import {
  classifyAgentFailure,
  DEVIN_TRANSPORT_OUTAGE,
  RATE_LIMIT,
  rateLimitResetSeconds,
} from '../failures/failureClasses'
import { deferredMember } from './holds'
import type { MemberResult } from './memberResult'
import type { BatchOptions } from './options'
import { commitSelectionResult, releaseSelection, reserveSelection } from './reservations'
import { runMember } from './runMember'
import { readSelectionState } from './selectionState'

const SHORTEST_WALL_SECONDS = 30
/** What a tick may take beyond its wall before it is killed. */
const MARGIN_SECONDS = 25
const MOST_CONNECTION_FAILURES = 2

/** Why running the rest of the roster would only fail in the same way. */
type Breaker =
  | { reason: 'rate_limit_backoff'; retry_after_seconds: number | null }
  | { reason: 'repeated_devin_connection_failure' }

export interface BatchRun {
  results: MemberResult[]
  deferred: { member: string; reason: string }[]
  stopReason: Breaker['reason'] | null
}

export async function runQueue(members: string[], options: BatchOptions): Promise<BatchRun> {
  const results: MemberResult[] = []
  const waiting = members.entries()
  async function work() {
    for (const [index, member] of waiting) results[index] = await runMember(member, options)
  }
  await Promise.all(Array.from({ length: Math.min(options.concurrency, members.length) }, work))
  return { results, deferred: [], stopReason: null }
}

/** Goes round the roster at most once. Only an engine that ran and ended well counts towards the limit. */
export async function runSeekingQueue(roster: string[], options: BatchOptions): Promise<BatchRun> {
  const { root, limit, maxWallSeconds } = options
  const first = (await readSelectionState(root)).cursor % roster.length
  const pass = [...roster.slice(first), ...roster.slice(0, first)]
  const deadline = Date.now() + (limit * (maxWallSeconds + 30) + 90) * 1000
  const results: MemberResult[] = []
  const deferred: BatchRun['deferred'] = []

  for (const [step, member] of pass.entries()) {
    if (results.filter(({ agent_started, ok }) => agent_started && ok).length >= limit) break
    // Read anew: another batch may have set a hold meanwhile.
    const held = await deferredMember(root, member, await readSelectionState(root))
    if (held) {
      deferred.push(held)
      continue
    }
    const secondsLeft = Math.floor((deadline - Date.now()) / 1000) - MARGIN_SECONDS
    if (secondsLeft < SHORTEST_WALL_SECONDS) {
      deferred.push({ member, reason: 'batch_wall_budget_reached' })
      break
    }
    const reservation = await reserveSelection(root, member)
    if (!reservation.reserved) {
      deferred.push(reservation.reason === 'held' ? reservation.held : { member, reason: reservation.reason })
      continue
    }

    const { token } = reservation
    const wall = Math.min(maxWallSeconds, secondsLeft)
    const result = await runMember(member, { ...options, maxWallSeconds: wall }).catch(async error => {
      await releaseSelection(root, member, token)
      throw error
    })
    result.input_fingerprint ??= reservation.input_fingerprint
    results.push(result)
    const picked = results.map(({ member }) => member)
    const cursor = (first + step + 1) % roster.length
    await commitSelectionResult(root, member, result, { token, roster, picked, cursor })

    const breaker = trippedBreaker(results)
    if (!breaker) continue
    deferred.push(...pass.slice(step + 1).map(member => ({ member, ...breaker })))
    return { results, deferred, stopReason: breaker.reason }
  }
  return { results, deferred, stopReason: null }
}

function trippedBreaker(results: MemberResult[]): Breaker | null {
  const newest = results.filter(({ agent_started }) => agent_started).slice(-MOST_CONNECTION_FAILURES)
  const last = newest.at(-1)
  if (last && isRateLimited(last)) {
    const retry_after_seconds = rateLimitResetSeconds([last.agent_error, last.error].join('\n'))
    return { reason: 'rate_limit_backoff', retry_after_seconds }
  }
  const isCutOff = newest.length === MOST_CONNECTION_FAILURES && newest.every(lostItsConnection)
  return isCutOff ? { reason: 'repeated_devin_connection_failure' } : null
}

const isRateLimited = ({ ok, reason, agent_engine, agent_error, error }: MemberResult): boolean =>
  !ok &&
  (reason === RATE_LIMIT ||
    [agent_error, error].some(text => classifyAgentFailure(agent_engine, text) === RATE_LIMIT))

const lostItsConnection = ({ ok, reason, agent_engine, agent_error }: MemberResult): boolean =>
  !ok && [reason, classifyAgentFailure(agent_engine, agent_error)].includes(DEVIN_TRANSPORT_OUTAGE)
