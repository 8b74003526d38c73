/** A tick is one pass in a process of its own, so that nothing that goes wrong in it ends the cadence. */
import { isRecord, jsonOf } from '../../../base/json/json'
import { PASS_STARTED_AT, PASS_TIMEOUT_MS } from '../../hubLoop'
import { positiveWholeNumber, type ScriptHost, truncateOutput } from '../scriptHost'

const OVER_BUDGET = 'runner exceeded the tick budget'

export interface TickOptions {
  projectPath: string
  execute: boolean
  autonomyConfirmed: boolean
  limit: number
  /** Missions that keep failing wait for a while. */
  letsRest: boolean
  now?: string
}

export type TickRecord = Awaited<ReturnType<typeof runTick>>

export async function runTick(tick: number, options: TickOptions, host: ScriptHost) {
  const { projectPath, execute, autonomyConfirmed, limit, letsRest, now } = options
  const words = host.scriptWords('team-hub-loop-runner', [
    ...['--project', projectPath, '--limit', String(limit)],
    ...(letsRest ? ['--let-rest'] : []),
    ...(now ? ['--now', now] : []),
    ...(execute ? ['--execute'] : []),
    ...(execute && autonomyConfirmed ? ['--confirm-autonomy-policy'] : []),
  ])
  const timeoutMs = positiveWholeNumber(host.env.TEAM_HUB_LOOP_RUNNER_TIMEOUT_MS, PASS_TIMEOUT_MS)
  const startedAt = new Date()
  const env = { [PASS_STARTED_AT]: String(startedAt.getTime()) }
  const run = await host.run(words, { timeoutMs, env })
  const finishedAt = new Date()
  const seconds = (finishedAt.getTime() - startedAt.getTime()) / 1000
  const error = run.timedOut ? `${OVER_BUDGET} after ${seconds}s` : run.error || null
  const summary = lastLineAsJson(run.stdout)
  return {
    tick,
    startedAt: startedAt.toISOString(),
    finishedAt: finishedAt.toISOString(),
    elapsed_seconds: seconds,
    reason: run.timedOut ? OVER_BUDGET : null,
    command: words.join(' '),
    status: run.status,
    ok: run.ok,
    stdout: truncateOutput(run.stdout),
    stderr: truncateOutput(run.stderr || (error ?? '')),
    rawStderr: run.stderr,
    error,
    summary: isRecord(summary) ? summary : null,
  }
}

export const lastLineAsJson = (output: string): unknown => jsonOf(output.trim().split('\n').at(-1)!)
