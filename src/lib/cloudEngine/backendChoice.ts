/** Where a call of the cloud engine goes. A backend on this computer is for testing only, and never gets the sign-in. */
import { setTimeout as pause } from 'node:timers/promises'
import { DEFAULT_BACKEND_URL } from '../application/settings'
import { isSmokeEnv } from '../application/startup/selfTest'
import type { ApiJson } from '../backend/apiJson'
import { isLocalBackendUrl } from '../backend/backendUrl'
import { finiteNumber, recordOf } from '../base/json/fields'
import type { LogTelemetry } from '../telemetry/logTelemetry'

export const HEALTH_ROUTE = '/api/nuvro2/health'

const DEFAULT_LOCAL_BACKEND_URL = 'http://127.0.0.1:8000'

/** A backend that was ready this many cache times ago is forgiven a probe that fails. */
const GRACE = 4

export interface BackendChoice {
  url: string
  source: 'env_override' | 'configured' | 'local_config' | 'cloud_default' | 'auto_local' | 'cloud_fallback'
}

export interface BackendChoiceNeeds {
  env: NodeJS.ProcessEnv
  apiJson: ApiJson
  logTelemetry: LogTelemetry
  now?: () => number
}

interface Backends {
  backendUrl: string
  configuredBackendUrl: string
}

export const authTokenForBackend = (backendUrl: string, token = ''): string =>
  isLocalBackendUrl(backendUrl) ? '' : token

/** A backend on this computer knows nothing of the person's account. */
export const nuvro2IntegrationStatusApiBase = ({ backendUrl, configuredBackendUrl }: Backends): string =>
  isLocalBackendUrl(backendUrl) && configuredBackendUrl && !isLocalBackendUrl(configuredBackendUrl)
    ? configuredBackendUrl
    : backendUrl

export function createBackendChoice({ env, apiJson, logTelemetry, now = Date.now }: BackendChoiceNeeds) {
  // A self-test's closed port is on this computer too, and mustn't be swapped for the real backend.
  const isTesting = /^(?:1|true|yes)$/i.test(env.TESTING?.trim() ?? '') || isSmokeEnv(env)
  const isAllowed = (url: string) => isTesting || !isLocalBackendUrl(url)
  const setting = (value: unknown, usual: number, least: number) =>
    Math.max(least, finiteNumber(value) ?? usual)
  const timeoutMs = setting(env.TARQUEN_NUVRO2_LOCAL_BACKEND_HEALTH_TIMEOUT_MS, 3000, 1000)
  const cacheMs = setting(env.TARQUEN_NUVRO2_LOCAL_BACKEND_HEALTH_CACHE_MS, 15_000, 0)
  const retries = Math.floor(setting(env.TARQUEN_NUVRO2_LOCAL_BACKEND_HEALTH_RETRIES, 2, 1))
  const retryDelayMs = setting(env.TARQUEN_NUVRO2_LOCAL_BACKEND_HEALTH_RETRY_DELAY_MS, 250, 0)
  const readyAt = new Map<string, number>()

  async function resolveNuvro2BackendUrl({
    configuredBackendUrl,
    useTools,
  }: {
    configuredBackendUrl: string
    useTools?: boolean
  }): Promise<BackendChoice> {
    const configured = configuredBackendUrl || DEFAULT_BACKEND_URL
    const url = isAllowed(configured) ? configured : DEFAULT_BACKEND_URL
    const override = env.TARQUEN_NUVRO2_BACKEND_URL
    if (override)
      return isAllowed(override)
        ? { url: override, source: 'env_override' }
        : { url, source: 'cloud_default' }
    if (!useTools) return { url, source: 'configured' }
    if (isLocalBackendUrl(configured)) return { url, source: isTesting ? 'local_config' : 'cloud_default' }
    if (!isTesting || env.TARQUEN_NUVRO2_AUTO_LOCAL !== '1') return { url, source: 'configured' }
    const local = env.TARQUEN_LOCAL_NUVRO2_BACKEND_URL || DEFAULT_LOCAL_BACKEND_URL
    return isLocalBackendUrl(local) && (await isNuvro2BackendReachable(local))
      ? { url: local, source: 'auto_local' }
      : { url, source: 'cloud_fallback' }
  }

  /** Ready, not merely alive: a half-configured development server answers its plain health route too. */
  async function isNuvro2BackendReachable(url: string): Promise<boolean> {
    const lastReady = readyAt.get(url) ?? -Infinity
    const wasReadyWithin = (ms: number) => ms > 0 && now() - lastReady <= ms
    if (wasReadyWithin(cacheMs)) return true
    for (let left = isLocalBackendUrl(url) ? retries : 1; left > 0; left--) {
      try {
        return noteHealth(url, await apiJson(url, HEALTH_ROUTE, { timeoutMs }))
      } catch {
        if (wasReadyWithin(GRACE * cacheMs)) return true
        if (left > 1) await pause(retryDelayMs)
      }
    }
    return false
  }

  function noteHealth(url: string, health: unknown): boolean {
    const isReady = recordOf(health).ready === true
    if (isReady) readyAt.set(url, now())
    else {
      readyAt.delete(url)
      logTelemetry('nuvro2_local_backend_skipped', { reason: 'not_ready', url: url.slice(0, 80) })
    }
    return isReady
  }

  return {
    resolveNuvro2BackendUrl,
    nuvro2BillingApiBase: (backends: Backends): string =>
      env.TARQUEN_NUVRO2_BILLING_BACKEND_URL || nuvro2IntegrationStatusApiBase(backends),
  }
}
