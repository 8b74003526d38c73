/** Tells whether members who keep working really work. Only fixed codes and a duration: no name, goal or path. */
import { startFailureCode } from '../../chat/startFailure'
import { AGENT_ENGINES } from '../../engines/engineFacts'
import type { MemberRunOutcome } from '../../members/runChat/outcome'
import type { LogTelemetry } from '../../telemetry/logTelemetry'

const RUN_STARTED = 'member_always_on_run_started'
const RUN_ENDED = 'member_always_on_run_ended'
const NAMED_ENGINES = [...AGENT_ENGINES, 'nuvro', 'opencode']

type Ending = [
  outcome: 'worked' | 'no_change' | 'waiting_on_owner' | 'held' | 'stopped' | 'failed' | 'failed_to_start',
  reason: string,
]

export type AlwaysOnTelemetry = ReturnType<typeof createAlwaysOnTelemetry>

export function createAlwaysOnTelemetry(logTelemetry: LogTelemetry) {
  const end = ([outcome, reason]: Ending, durationMs: number) =>
    logTelemetry(RUN_ENDED, { outcome, reason, durationMs: Math.max(0, Math.round(durationMs)) })

  return {
    startResult(start: { ok: boolean; runId?: unknown; engine?: unknown; error?: string }, tookMs: number) {
      if (!start.ok) end(['failed_to_start', startFailureCode(start.error)], tookMs)
      else if (start.runId)
        logTelemetry(RUN_STARTED, { engine: NAMED_ENGINES.find(known => known === start.engine) ?? 'other' })
    },
    held: (reason: 'budget_hold' | 'failure_backoff') => end(['held', reason], 0),
    ended: (outcome: MemberRunOutcome | null, durationMs: number) =>
      end(endedFromRunOutcome(outcome), durationMs),
  }
}

function endedFromRunOutcome(run: MemberRunOutcome | null): Ending {
  if (run?.status === 'done') return ['worked', 'done']
  if (run?.status === 'nothing') return ['no_change', 'no_change']
  if (run?.status === 'waiting') return ['waiting_on_owner', run.waitCode ?? 'ask']
  if (run?.status === 'stopped') return ['stopped', run.stopCode ?? 'interrupted']
  if (run?.failedToStart) return ['failed_to_start', startFailureCode(run.failureReason)]
  if (run?.statusLabel === 'Out of usage') return ['failed', 'out_of_usage']
  if (run?.statusLabel === 'Ran out of time') return ['failed', 'ran_out_of_time']
  return ['failed', run?.failureReason === undefined ? 'failed' : 'exit_before_report']
}
