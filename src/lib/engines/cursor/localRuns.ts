/**
 * The backend hands out every run on this computer: it is requested, which starts its meter, and claimed at once, which
 * brings the credential for it.
 */
import { isSwitchedOn } from '../../application/settings'
import { statusOfError } from '../../backend/apiCallTelemetry'
import { messageOf } from '../../base/errors'
import { type Fields, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import type { MeteredRun } from '../../cloudEngine/credits/creditMeters'
import type { CursorNeeds } from './cursor'
import type { CursorTurn } from './cursorTurn'
import { cursorBackendUrl } from './executionTarget'
import { DEFAULT_CURSOR_PRESET, FALLBACK_CURSOR_PRESET } from './presets'
import { fakeCursorSdkMode } from './sdk/fakeAgent'

const TIMEOUT_MS = 5000
const LONGEST_DESKTOP_ID = 128

export interface LocalRun extends MeteredRun {
  /** The preset that the person chose, and the one that the backend counts. */
  selected_model?: string
  meter_model?: string
  fallback_used?: boolean
  /** A backend from before claims only counts the run. */
  claimed_run?: Fields
}

/** The run that a failed claim leaves open at the backend. */
export const cursorRunStartOf = (error: unknown) =>
  (recordOf(error).cursorRunStart as LocalRun | undefined) ?? null

export async function startCursorLocalWorkerRun(
  { env, hostname, backend, logTelemetry }: CursorNeeds,
  { reply: { requestId, threadId }, config, model, cwd }: CursorTurn,
  message: string,
): Promise<LocalRun> {
  const fakeRun = { run_id: `fake-cursor-${requestId}`, fake_cursor_run: true }
  if (isSwitchedOn(env.TARQUEN_FAKE_CURSOR_LOCAL_QUEUE)) {
    const claim = {
      run_id: fakeRun.run_id,
      model,
      message,
      workspace_path: cwd,
      execution_target: 'local_desktop',
    }
    return { ...fakeRun, claimed_run: claim }
  }
  const token = config.authToken
  if (!token) throw new Error('Sign in to Nuvro before using Nuvro Code Fast.')

  const url = cursorBackendUrl(env, config.backendUrl)
  const desktop_id = `tarquen:${hostname.replace(/[^\w.-]/g, '-') || 'mac'}`.slice(0, LONGEST_DESKTOP_ID)
  const about = { workspace_path: cwd, thread_id: threadId, client_run_id: requestId }
  const post = async (base: string, route: string, body: object) =>
    recordOf(await backend.apiJson(base, route, { method: 'POST', token, timeoutMs: TIMEOUT_MS, body }))
  const log = (kind: string, error: unknown, more?: object) =>
    logTelemetry(kind, { requestId, threadId, model, ...more, error: messageOf(error) })

  async function requestAndClaim(preset: string): Promise<LocalRun> {
    const body = { message, model: preset, ...about, desktop_id }
    const opened: LocalRun = await post(url, '/api/cursor/local-runs/request', body)
    if (!opened.run_id) throw new Error('Nuvro cloud did not return a Desktop Cursor run id.')
    const cursorRunStart = { ...opened, meter_backend_url: url }
    try {
      const claim = await post(url, '/api/cursor/local-runs/claim', { run_id: opened.run_id, desktop_id })
      if (claim.claimed === true && isRecord(claim.run)) return { ...cursorRunStart, claimed_run: claim.run }
      throw new Error('Nuvro cloud queued a Cursor run, but this Desktop could not claim it.')
    } catch (error) {
      throw Object.assign(error as Error, { cursorRunStart })
    }
  }

  async function startCursorCreditMeter(preset: string): Promise<LocalRun> {
    if (fakeCursorSdkMode(env)) return fakeRun
    const opened: LocalRun = await post(config.backendUrl, '/api/cursor/runs/start', {
      model: preset,
      ...about,
    })
    if (!opened.run_id) throw new Error('Nuvro credit reservation did not return a run id.')
    return { ...opened, meter_backend_url: config.backendUrl }
  }

  /** Opens the run with the chosen preset, or with the one before it where the backend doesn't know the default. */
  async function withFallback(
    open: (preset: string) => Promise<LocalRun>,
    logKind: string,
  ): Promise<LocalRun> {
    const openWith = async (preset: string) => ({
      ...(await open(preset)),
      selected_model: model,
      meter_model: preset,
      fallback_used: preset !== model,
    })
    return openWith(model).catch(error => {
      const isUnknown = /unsupported Cursor model preset/i.test(messageOf(error))
      if (!isUnknown || model !== DEFAULT_CURSOR_PRESET || cursorRunStartOf(error)) throw error
      log(logKind, error, { fallbackModel: FALLBACK_CURSOR_PRESET })
      return openWith(FALLBACK_CURSOR_PRESET)
    })
  }

  try {
    return await withFallback(requestAndClaim, 'cursor_local_worker_start_fallback')
  } catch (error) {
    if (cursorRunStartOf(error) || ![404, 405].includes(statusOfError(error))) {
      log('cursor_local_worker_start_failed', error)
      throw error
    }
    log('cursor_local_worker_start_legacy_meter_fallback', error)
  }
  return withFallback(startCursorCreditMeter, 'cursor_credit_start_fallback').catch(error => {
    log('cursor_credit_start_failed', error)
    throw error
  })
}
