/** Asks the judge for one run. Every attempt costs money, so it is first counted against the day's budget. */
import { join } from 'node:path'
import { HOUR_MS } from '../../base/durations'
import { messageOf } from '../../base/errors'
import { readJsonStrict, writeJsonAtomic } from '../../base/files/strictJson'
import { numberOf, recordOf } from '../../base/json/fields'
import { clampInteger } from '../../base/text/clampInteger'
import { nightDateKey } from '../service/day/dayFolder'
import type { JudgeInput } from './replay'
import type { JudgeAnswer, Run, TuningJudge } from './run'

export const MAX_CALLS = 3000
const MAX_TRIES = 3
const MAX_UNANSWERED_IN_A_ROW = 3
const MAX_RATE_LIMIT_WAITS = 6
const NUVRO_CALL_GAP_MS = 1200
const NUVRO_HOURLY_CALLS = 1450
const DEFAULT_COST_PER_CALL_USD = 0.000017

export class BudgetSpent extends Error {}
export class RateLimitCap extends Error {}

export type JudgeCaller = ReturnType<typeof createJudgeCaller>

export function createJudgeCaller({ root, now, giveWay, wait }: Run, judge: TuningJudge) {
  const budgetFile = join(root, 'daily-budget.json')
  const callTimes: number[] = []
  let [costUsd, unanswered, rateLimitWaits] = [0, 0, 0]

  async function usedToday(): Promise<number> {
    const read = await readJsonStrict(budgetFile)
    const { date, calls } = recordOf(read.ok && read.json)
    return date === nightDateKey(now()) ? (numberOf(calls) ?? 0) : 0
  }

  async function spendCall(): Promise<void> {
    const used = await usedToday()
    if (used >= MAX_CALLS) throw new BudgetSpent(`${MAX_CALLS} calls used`)
    await writeJsonAtomic(budgetFile, { date: nightDateKey(now()), calls: used + 1 })
    callTimes.push(now())
    costUsd += DEFAULT_COST_PER_CALL_USD
  }

  function keepPace(): Promise<void> {
    const [last = -Infinity, hourly = -Infinity] = [callTimes.at(-1), callTimes.at(-NUVRO_HOURLY_CALLS)]
    return wait(Math.max(last + NUVRO_CALL_GAP_MS, hourly + HOUR_MS) - now())
  }

  async function waitOutRateLimit(error: unknown): Promise<void> {
    await wait(clampInteger(recordOf(error).retryAfterMs, 60_000, 600_000, 60_000))
    if (++rateLimitWaits >= MAX_RATE_LIMIT_WAITS) throw new RateLimitCap(messageOf(error))
  }

  /** Undefined if a question keeps failing: only its row is lost. A judge that keeps failing ends the run. */
  async function ask(
    { line, previous_lines }: JudgeInput,
    wordingId: string,
  ): Promise<JudgeAnswer | undefined> {
    for (let failures = 0; ; ) {
      giveWay()
      if (judge.backend === 'nuvro') await keepPace()
      await spendCall()
      try {
        const answer = await judge.judge({ line, previous_lines, wordingId })
        const cost = numberOf(answer.usage?.cost)
        if (cost !== null && cost >= 0) costUsd += cost - DEFAULT_COST_PER_CALL_USD
        unanswered = rateLimitWaits = 0
        return answer
      } catch (error) {
        if (isRateLimit(error)) await waitOutRateLimit(error)
        else if (++failures === MAX_TRIES) {
          if (++unanswered === MAX_UNANSWERED_IN_A_ROW) throw error
          return undefined
        }
      }
    }
  }

  return {
    ask,
    callsLeft: async () => Math.max(0, MAX_CALLS - (await usedToday())),
    spent: () => ({ judgeCalls: callTimes.length, costEstimateUsd: Number(costUsd.toFixed(8)) }),
  }
}

function isRateLimit(error: unknown): boolean {
  const { status, statusCode } = recordOf(error)
  return status === 429 || statusCode === 429 || /\b429\b/.test(messageOf(error))
}
