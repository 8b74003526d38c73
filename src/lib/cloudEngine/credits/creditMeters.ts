/**
 * Reports runs to the backend, which counts the credits. A meter only reports: a call that fails is logged, and never
 * stops, delays or changes a turn.
 */
import type { GetConfigPayload } from '../../account/configuration'
import type { ApiJson } from '../../backend/apiJson'
import { createApiJsonWithRetry, isPassingFailure } from '../../backend/apiJsonWithRetry'
import { isLocalBackendUrl } from '../../backend/backendUrl'
import { within } from '../../base/async/within'
import { messageOf } from '../../base/errors'
import { type Fields, recordOf } from '../../base/json/fields'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { authTokenForBackend } from '../backendChoice'
import { NUVRO2_MAX_TURNS } from '../routing/turnIntents'

const TIMEOUT_MS = 5000
const QUIT_PATIENCE_MS = 2000

/** A run that the backend has opened. */
export interface MeteredRun {
  run_id?: string
  verify_command?: string
  tool_runtime?: Fields
  connection_context?: Fields
  /** Cursor: the backend that opened it. */
  meter_backend_url?: string
  /** Cursor: made up by its lane's offline test mode. */
  fake_cursor_run?: boolean
}

/** Absent for a turn that opened none. */
type StartedRun = Promise<MeteredRun | null> | null | undefined

export interface MeterStart {
  /** Empty for the configured backend. */
  apiBase?: string
  requestId: string
  threadId: string
  model: string
  workspacePath: string
  maxTurns?: number
  verifyCommand: string
  connectionContext: object | null
}

export interface RunEnd {
  requestId: string
  status: 'finished' | 'error' | 'aborted' | (string & {})
  durationMs: number
  toolCalls: number
  outputChars: number
  error?: string
}

export interface CreditMetersNeeds {
  getConfigPayloadAsync: GetConfigPayload
  apiJson: ApiJson
  logTelemetry: LogTelemetry
}

export type CreditMeters = ReturnType<typeof createCreditMeters>

export function createCreditMeters({ getConfigPayloadAsync, apiJson, logTelemetry }: CreditMetersNeeds) {
  const apiJsonWithRetry = createApiJsonWithRetry(apiJson)
  const completing = new Set<Promise<void>>()

  /** Null when nobody is signed in to a backend that asks for it. */
  async function meterBackend(apiBase?: string) {
    const { backendUrl, authToken } = await getConfigPayloadAsync({ includeCli: false })
    const url = apiBase || backendUrl
    const token = authTokenForBackend(url, authToken)
    return token || isLocalBackendUrl(url) ? { url, token } : null
  }

  /** Null when the start failed. Rejects when the person is signed out. */
  async function startNuvro2CreditMeter(start: MeterStart): Promise<MeteredRun | null> {
    const { requestId, threadId, model } = start
    const backend = await meterBackend(start.apiBase)
    if (!backend) throw new Error('Sign in to Nuvro before using Nuvro 2.')
    const body = {
      model,
      workspace_path: start.workspacePath,
      thread_id: threadId,
      client_run_id: requestId,
      max_turns: start.maxTurns ?? NUVRO2_MAX_TURNS,
      verify_command: start.verifyCommand,
      connection_context: start.connectionContext,
    }
    try {
      const options = { method: 'POST', token: backend.token, timeoutMs: TIMEOUT_MS, body }
      const run: MeteredRun = recordOf(await apiJson(backend.url, '/api/nuvro2/runs/start', options))
      if (!run.run_id) throw new Error('Nuvro 2 credit reservation did not return a run id.')
      return run
    } catch (error) {
      logTelemetry('nuvro2_credit_start_failed', { requestId, threadId, model, error: messageOf(error) })
      return null
    }
  }

  /** Never rejects; only a quit needs to wait for it. */
  function complete(...run: Parameters<typeof report>): Promise<void> {
    const reported = report(...run).finally(() => completing.delete(reported))
    completing.add(reported)
    return reported
  }

  async function report(
    lane: keyof typeof COMPLETIONS,
    { requestId, status, ...end }: RunEnd,
    findRun: () => Promise<{ url: string; token: string; run: MeteredRun | null } | null>,
  ): Promise<void> {
    const { route, retryKind, failureKind } = COMPLETIONS[lane]
    try {
      const found = await findRun()
      if (!found?.run?.run_id) return
      const body = {
        run_id: found.run.run_id,
        status,
        duration_ms: end.durationMs,
        tool_calls: end.toolCalls,
        output_chars: end.outputChars,
        error: end.error || undefined,
      }
      await apiJsonWithRetry(
        found.url,
        route,
        { method: 'POST', token: found.token, timeoutMs: TIMEOUT_MS, body },
        {
          isRetryable: isRetryableCreditCompleteError,
          onRetry: retry => logTelemetry(retryKind, { requestId, status, ...retry }),
        },
      )
    } catch (error) {
      logTelemetry(failureKind, { requestId, status, error: messageOf(error) })
    }
  }

  return {
    startNuvro2CreditMeter,

    /** For the quit: the runs that it has ended are to be closed at the backend, too, if that answers soon. */
    reported: () => within(QUIT_PATIENCE_MS, Promise.all(completing)),

    completeNuvro2CreditMeter: (started: StartedRun, { apiBase, ...end }: RunEnd & { apiBase?: string }) =>
      complete('nuvro2', end, async () => {
        const backend = started && (await meterBackend(apiBase))
        return backend ? { ...backend, run: await started } : null
      }),

    completeCursorCreditMeter: (started: StartedRun, end: RunEnd) =>
      complete('cursor', end, async () => {
        const { backendUrl, authToken: token } = await getConfigPayloadAsync({ includeCli: false })
        const run = token ? await started : null
        return run && !run.fake_cursor_run ? { url: run.meter_backend_url || backendUrl, token, run } : null
      }),
  }
}

const COMPLETIONS = {
  nuvro2: {
    route: '/api/nuvro2/runs/complete',
    retryKind: 'nuvro2_credit_complete_retry',
    failureKind: 'nuvro2_credit_complete_failed',
  },
  cursor: {
    route: '/api/cursor/runs/complete',
    retryKind: 'cursor_credit_complete_retry',
    failureKind: 'cursor_credit_complete_failed',
  },
}

const isRetryableCreditCompleteError = (error: unknown): boolean =>
  isPassingFailure(error) || /timed out after \d+ms/i.test(messageOf(error))
