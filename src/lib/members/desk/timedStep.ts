import type { LogTelemetry } from '../../telemetry/logTelemetry'

const SLOW_MS = 100

/** Notes a slow step with files. Only its name and duration: never a slug, a path or a text. */
export async function timedMemberMainFsStep<Result>(
  logTelemetry: LogTelemetry,
  step: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const startedAt = performance.now()
  try {
    return await work()
  } finally {
    const durationMs = Math.round(performance.now() - startedAt)
    if (durationMs >= SLOW_MS) logTelemetry('member_main_fs_slow', { step, durationMs })
  }
}
