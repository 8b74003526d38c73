import type { FailureClass } from '../failures/failureClasses'
import type { AgentResult } from '../lanes/lane'

/** A lane's result, with what the tick's retries add to it. */
export interface EngineRun extends AgentResult {
  retried?: boolean
  retry_first_error?: string
  retry_first_output?: string | null
  rate_limit_resets_in_seconds?: number | null
}

export type AgentRecord = ReturnType<typeof agentRecord>

/** A receipt's `agent`: the same fields for every engine. */
export const agentRecord = (run: EngineRun, failureClass: FailureClass | null) => ({
  engine: run.engine,
  command: run.command,
  cwd: run.cwd,
  model: run.model,
  effort: run.effort ?? null,
  sandbox: run.sandbox ?? null,
  bypass_sandbox: run.bypass_sandbox ?? null,
  permission_mode: run.permission_mode ?? null,
  ...(run.transport && { transport: run.transport }),
  proof_only_env: run.proof_only_env,
  ok: run.ok,
  status: run.status,
  signal: run.signal,
  timed_out: run.timed_out,
  stopped_early: run.stopped_early ?? false,
  elapsed_seconds: run.elapsed_seconds ?? null,
  error: run.error ?? null,
  retried: run.retried ?? false,
  retry_first_error: run.retry_first_error ?? null,
  retry_first_output: run.retry_first_output ?? null,
  rate_limit_resets_in_seconds: run.rate_limit_resets_in_seconds ?? null,
  failure_class: failureClass,
  output: run.output,
  usage: run.usage ?? null,
  cost_usd: run.cost_usd ?? null,
  stderr: run.stderr ?? null,
  started_at: run.startedAt,
  finished_at: run.finishedAt,
})
