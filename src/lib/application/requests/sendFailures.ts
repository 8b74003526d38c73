import { MINUTE_MS } from '../../base/durations'

/** Keeps a window that has gone from filling the telemetry log: one line for each turn in ten minutes. */
const FAILURE_TTL_MS = 10 * MINUTE_MS

export interface FailedSend {
  requestId?: string
  /** The lane that sent it. */
  backend?: string
  /** The type of the event. */
  type?: string
}

export interface SendFailuresNeeds {
  logTelemetry: (kind: string, fields: Record<string, unknown>) => void
  now?: () => number
}

export function createSendFailures({ logTelemetry, now = Date.now }: SendFailuresNeeds) {
  const rendererSendFailures = new Map<string, number>()

  return {
    logSendFailure({ requestId, backend, type }: FailedSend, reason: string): void {
      for (const [key, loggedAt] of rendererSendFailures) {
        if (now() - loggedAt > FAILURE_TTL_MS) rendererSendFailures.delete(key)
      }
      const key = requestId || `${backend || 'unknown'}:${type || 'event'}`
      if (rendererSendFailures.has(key)) return
      rendererSendFailures.set(key, now())
      logTelemetry('renderer_send_failed', {
        requestId: requestId ?? null,
        backend: backend ?? null,
        reason,
      })
    },

    /** The turn has ended; a new failure under its id is news again. */
    clearRendererSendFailure(requestId: string): void {
      rendererSendFailures.delete(requestId)
    },
  }
}
