/** Wakes a business's cloud computer, and remembers for a while that it is up: asking takes six seconds even then. */
import { setTimeout as wait } from 'node:timers/promises'
import type { CloudBinding } from '../../../types'
import { statusOfError } from '../../backend/apiCallTelemetry'
import type { ApiJson } from '../../backend/apiJson'
import type { SignedInAccount } from '../../backend/staleReads'
import { isRecent, MINUTE_MS } from '../../base/durations'
import { recordOf } from '../../base/json/fields'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { WAKE_WAIT_MS } from './cloudToolTable'

const WAKE_POLL_MS = 3000
const WAKE_EXPECTED_MS = 40_000
const AWAKE_TRUST_MS = 5 * MINUTE_MS

export interface WakeProgress {
  state: 'waking' | 'ready' | 'failed'
  elapsedMs: number
  expectedMs: number
}

export interface CloudAccount extends SignedInAccount {
  authToken: string
}

export interface ComputerWakesNeeds {
  apiJson: ApiJson
  logTelemetry: LogTelemetry
  /** Not called for a computer that was awake. */
  onWake?: (binding: CloudBinding, progress: WakeProgress) => void
  sleep?: (ms: number) => Promise<unknown>
  now?: () => number
}

export function createComputerWakes({
  apiJson,
  logTelemetry,
  onWake,
  sleep = wait,
  now = Date.now,
}: ComputerWakesNeeds) {
  const seenAwakeAt = new Map<string, number>()
  const trust = ({ businessId }: CloudBinding) => void seenAwakeAt.set(businessId, now())

  async function ask({ backendUrl, authToken: token }: CloudAccount, { businessId }: CloudBinding) {
    const route = `/api/business/${encodeURIComponent(businessId)}/ai-computer/wake`
    try {
      return recordOf(await apiJson(backendUrl, route, { method: 'POST', token, timeoutMs: 60_000 })).status
    } catch (error) {
      // A computer that starts is slow and busy; only a refusal is final.
      return [401, 403, 404].includes(statusOfError(error)) ? 'error' : 'waking'
    }
  }

  /** True when the computer is up. */
  async function wake(account: CloudAccount, binding: CloudBinding): Promise<boolean> {
    const startedAt = now()
    let waited = false
    function report(state: WakeProgress['state']): void {
      waited = true
      try {
        onWake?.(binding, { state, elapsedMs: now() - startedAt, expectedMs: WAKE_EXPECTED_MS })
      } catch {
        // The computer wakes whether or not anybody watches.
      }
    }

    seenAwakeAt.delete(binding.businessId)
    let status = await ask(account, binding)
    while (status !== 'awake' && status !== 'error' && now() < startedAt + WAKE_WAIT_MS) {
      report('waking')
      await sleep(WAKE_POLL_MS)
      status = await ask(account, binding)
    }
    const ok = status === 'awake'
    if (waited || !ok) report(ok ? 'ready' : 'failed')
    if (ok) trust(binding)
    logTelemetry('cloud_computer_wake', { ok, waited, durationMs: now() - startedAt })
    return ok
  }

  return {
    wake,
    trust,
    isTrusted: ({ businessId }: CloudBinding) =>
      isRecent(seenAwakeAt.get(businessId) ?? Number.NaN, AWAKE_TRUST_MS, now()),
  }
}
