/** Writes down how long each step of a turn takes, so that a slow start can be told from a slow model. */
import { messageOf } from '../../base/errors'
import type { LogTelemetry } from '../../telemetry/logTelemetry'

export type Measure = <Value>(phase: string, operation: () => Value | Promise<Value>) => Promise<Value>

export function createPhases(logTelemetry: LogTelemetry, requestId: string, backend: string) {
  const log = (phase: string, startedAt: number, failure?: string) =>
    logTelemetry('acp_phase', {
      requestId,
      backend,
      phase,
      durationMs: Date.now() - startedAt,
      ok: !failure,
      ...(failure && { failure }),
    })

  const measure: Measure = async (phase, operation) => {
    const startedAt = Date.now()
    try {
      const value = await operation()
      log(phase, startedAt)
      return value
    } catch (error) {
      log(phase, startedAt, /timed out/i.test(messageOf(error)) ? 'timeout' : 'rpc_error')
      throw error
    }
  }

  return { measure, reached: (phase: string, startedAt: number) => log(phase, startedAt) }
}
