/** The one client of the product's backend. */
import { type BackendClient, createBackendClient } from '../lib/backend/backendClient'
import type { EarlyAreas } from '.'
import { backendSlots } from './slots'

export function assembleBackend(areas: EarlyAreas): BackendClient {
  return createBackendClient({
    logTelemetry: areas.launch.telemetry.logTelemetry,
    nuvroSession: () => areas.account.nuvroSession,
    googleSessionGuard: backendSlots(areas).googleSessionGuard,
  })
}
