/** Devin gets one more try after a dropped connection and one after its free model's limit, within the tick's wall. */
import { finiteNumber } from '../../../base/json/fields'
import { classifyAgentFailure, DEVIN_TRANSPORT_OUTAGE, secondsNamedBy } from '../../failures/failureClasses'
import { RESET_PHRASE } from '../../failures/providerWall'
import type { AgentResult } from '../../lanes'
import type { EngineRun } from '../../receipt/agentRecord'
import { compact } from '../../shortText'
import type { BudgetHold } from '../../spend/spendPolicy'

const SHORTEST_RETRY_SECONDS = 30
const CONNECTION_DELAY_SECONDS = 25
const USUAL_RESET_SECONDS = 60
const AFTER_RESET_SECONDS = 5

export interface RetryNeeds {
  prompt: string
  env: NodeJS.ProcessEnv
  /** Of the tick's wall. */
  secondsLeft(): number
  /** False when the tick has been stopped. */
  wait(seconds: number, why: string): Promise<boolean>
  start(prompt: string, maxWallSeconds: number): Promise<AgentResult | BudgetHold>
}

interface Cause {
  waitSeconds: number
  phase: string
  /** Completes "a previous attempt at this task …". */
  happened: string
  outputHeading: string
  errorName: string
}

export async function retryDevin(first: AgentResult, needs: RetryNeeds): Promise<EngineRun> {
  let run: EngineRun = first
  if (classifyAgentFailure('devin', complaintOf(run)) === DEVIN_TRANSPORT_OUTAGE) {
    const asked = finiteNumber(needs.env.TARQUEN_MEMBER_OPERATE_DEVIN_RETRY_DELAY_SECONDS)
    const waitSeconds = Math.max(0, asked ?? CONNECTION_DELAY_SECONDS)
    run = await retry(run, needs, {
      waitSeconds,
      phase: `Devin connection dropped; retrying once in ${waitSeconds}s.`,
      happened: 'was cut off by a connection error',
      outputHeading: 'What the first attempt produced before it dropped:',
      errorName: 'devin_connection_error',
    })
  }

  const reset = devinRateLimitResetsInSeconds(run)
  if (reset === null) return run
  const waitSeconds = reset + AFTER_RESET_SECONDS
  run = await retry(run, needs, {
    waitSeconds,
    phase: `Devin free-model rate limit; waiting ${waitSeconds}s for the reset, then retrying once.`,
    happened: 'hit the Devin free-model rate limit',
    outputHeading: 'What the first attempt produced before it stopped:',
    errorName: 'devin_rate_limited',
  })
  return { ...run, rate_limit_resets_in_seconds: devinRateLimitResetsInSeconds(run) }
}

export function devinRateLimitResetsInSeconds(run: AgentResult): number | null {
  const complaint = complaintOf(run)
  if (!/reached free model rate limit/i.test(complaint)) return null
  return secondsNamedBy(RESET_PHRASE, complaint) ?? USUAL_RESET_SECONDS
}

/** Without the time, the leave or the money for it, the failed run stands. */
async function retry(failed: EngineRun, needs: RetryNeeds, cause: Cause): Promise<EngineRun> {
  const wallSeconds = needs.secondsLeft() - cause.waitSeconds
  if (wallSeconds < SHORTEST_RETRY_SECONDS || !(await needs.wait(cause.waitSeconds, cause.phase)))
    return failed

  const output = compact(failed.output, 2000)
  const prompt = [
    needs.prompt,
    `Recovery context: a previous attempt at this task ${cause.happened} and may have left partial work in the checkout (file edits, notes, commits). Inspect the current state first and continue from it instead of repeating completed steps.`,
    output && `${cause.outputHeading}\n${output}`,
  ]
  const next = await needs.start(prompt.filter(Boolean).join('\n\n'), wallSeconds)
  if ('hold' in next) return failed
  const firstError = [failed.error, compact(failed.stderr, 240)].filter(Boolean).join(' | ')
  return {
    ...next,
    retried: true,
    retry_first_error: firstError || cause.errorName,
    retry_first_output: output || null,
  }
}

/** Empty for a run that no retry could help. */
const complaintOf = ({ ok, timed_out, error, stderr }: AgentResult): string =>
  ok || timed_out ? '' : [error, stderr].join('\n')
