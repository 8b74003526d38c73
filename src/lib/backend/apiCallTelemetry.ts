import type { LogTelemetry } from '../telemetry/logTelemetry'
import { scrubApiRoute } from './scrubApiRoute'

/** A settled call. The path stands as it was called, for whoever must know what the call has changed. */
export interface SettledCall {
  pathname: string
  method: string
  /** 0 when no HTTP answer came. */
  status: number
}

export interface ApiCallTelemetryNeeds {
  logTelemetry: LogTelemetry
  onSettled?: (call: SettledCall) => void
  now?: () => number
}

export interface ApiCallTelemetry {
  /** Notes that a call begins; its end is told to the function that comes back. */
  start: (pathname: string, method?: string) => (status: number) => void
  /** A call that was answered from the read cache. */
  cachedHit: (pathname: string, method?: string, status?: number) => void
}

/** Leaves one `api_call` line for each call to the backend. Neither the log nor the hook can make a call fail. */
export function createApiCallTelemetry({
  logTelemetry,
  onSettled,
  now = Date.now,
}: ApiCallTelemetryNeeds): ApiCallTelemetry {
  return {
    start(pathname, method = 'GET') {
      const startedAt = now()
      let settled = false
      return status => {
        if (settled) return
        settled = true
        const call = { pathname, method: method.toUpperCase(), status: Number.isFinite(status) ? status : 0 }
        log(call, { durationMs: Math.max(0, now() - startedAt), cached: false })
        quietly(() => onSettled?.(call))
      }
    },
    cachedHit(pathname, method = 'GET', status = 200) {
      log({ pathname, method: method.toUpperCase(), status }, { durationMs: 0, cached: true })
    },
  }

  function log({ pathname, method, status }: SettledCall, rest: { durationMs: number; cached: boolean }) {
    quietly(() => logTelemetry('api_call', { route: scrubApiRoute(pathname), method, status, ...rest }))
  }
}

/** The HTTP status a failed call carries; 0 when it has none. */
export function statusOfError(error: unknown): number {
  const status = Number((error as { statusCode?: unknown } | null | undefined)?.statusCode)
  return Math.max(0, status || 0)
}

function quietly(work: () => void) {
  try {
    work()
  } catch {
    // The call itself went as it went.
  }
}
