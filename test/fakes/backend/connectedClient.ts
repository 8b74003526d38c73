import { onTestFinished } from 'vitest'
import { type BackendClientNeeds, createBackendClient } from '../../../src/lib/backend/backendClient'
import type { TelemetryFields } from '../../../src/lib/telemetry/logTelemetry'
import { startFakeBackend } from './server'
import { signInOf } from './tokens'

/** A client and the stand-in backend it talks to, with somebody's token. The backend ends with the running test. */
export async function connectedClient(needs: Partial<BackendClientNeeds> = {}) {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const lines: TelemetryFields[] = []
  const client = createBackendClient({
    logTelemetry: (_, line = {}) => lines.push(line),
    nuvroSession: () => ({ retryAfterExpiredToken: error => Promise.reject(error) }),
    googleSessionGuard: () => ({ request: (_url, _route, options, send) => send(options) }),
    ...needs,
  })
  return { ...client, backend, lines, url: backend.url, token: signInOf('ann').token }
}
