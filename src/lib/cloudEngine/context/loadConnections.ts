/** Asks the backend for what the connection context is made of. No turn fails for want of it. */
import type { BackendClient } from '../../backend/backendClient'
import { createSingleFlights } from '../../base/async/singleFlight'
import { messageOf } from '../../base/errors'
import { recordOf } from '../../base/json/fields'
import {
  INTEGRATIONS_STATUS_TIMEOUT_MS,
  type IntegrationsStatusStore,
  type KnownStatus,
} from '../../integrations/connections/statusCache'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { authTokenForBackend, nuvro2IntegrationStatusApiBase } from '../backendChoice'
import type { CloudEngineNeighbours } from '../neighbours'
import { buildNuvro2ConnectionContext, type ConnectionContext, STATUS_FRESH_MS } from './connectionContext'

export interface ConnectionsNeeds {
  backend: Pick<BackendClient, 'apiJson' | 'apiJsonCached'>
  integrationsStatus: IntegrationsStatusStore
  neighbours: Pick<CloudEngineNeighbours, 'messages'>
  logTelemetry: LogTelemetry
  now?: () => number
}

interface Ask {
  apiBase: string
  token: string
  requestId: string
}

export function createConnectionsLoader(needs: ConnectionsNeeds) {
  const { backend, integrationsStatus: cache, neighbours, logTelemetry, now = Date.now } = needs
  const timeoutMs = INTEGRATIONS_STATUS_TIMEOUT_MS
  const backgroundRefresh = createSingleFlights<unknown>()

  /** A recent status answers at once and is renewed behind the turn; an old one is fetched first. */
  async function loadNuvro2IntegrationStatusCache({
    apiBase,
    token,
    requestId,
  }: Ask): Promise<KnownStatus | null> {
    if (!token) return null
    const cacheKey = `${apiBase}|${token}`
    const cached = await cache.readIntegrationsStatusCacheAsync(cacheKey)

    async function refresh(): Promise<KnownStatus | null> {
      const { revision } = cache.integrationsStatusCache
      try {
        const status = recordOf(
          await backend.apiJson(apiBase, '/api/integrations/status', { token, timeoutMs }),
        )
        const imessage = neighbours.messages.buildFastLocalIMessageStatus().connected
        // A status that was written meanwhile is newer.
        if (revision === cache.integrationsStatusCache.revision)
          cache.writeIntegrationsStatusCache(cacheKey, { ...status, imessage })
      } catch (error) {
        const facts = { requestId, error: messageOf(error), cached: cached !== null }
        logTelemetry('nuvro2_integrations_status_refresh_failed', facts)
      }
      return cache.readIntegrationsStatusCacheAsync(cacheKey)
    }

    const age = now() - (cached?.fetchedAt ?? 0)
    if (!cached || age < 0 || age >= STATUS_FRESH_MS) return refresh()
    void backgroundRefresh(cacheKey, refresh)
    return cached
  }

  const loadNuvro2ConnectionCapabilityContract = ({ apiBase, token, requestId }: Ask): Promise<unknown> =>
    backend
      .apiJsonCached(apiBase, '/api/nuvro2/connection-capabilities', { token, timeoutMs }, { ttlMs: 60_000 })
      .catch(error => {
        const facts = { requestId, error: messageOf(error) }
        logTelemetry('nuvro2_connection_capability_contract_refresh_failed', facts)
        return null
      })

  return async function loadConnectionContext(turn: {
    requestId: string
    backendUrl: string
    configuredBackendUrl: string
    authToken: string
    canSendLocalWorkspace: boolean
  }): Promise<ConnectionContext> {
    const { requestId, backendUrl, authToken, canSendLocalWorkspace } = turn
    const ask = (apiBase: string) => ({ apiBase, token: authTokenForBackend(apiBase, authToken), requestId })
    const [known, connectionCapabilityContract] = await Promise.all([
      loadNuvro2IntegrationStatusCache(ask(nuvro2IntegrationStatusApiBase(turn))),
      loadNuvro2ConnectionCapabilityContract(ask(backendUrl)),
    ])
    return buildNuvro2ConnectionContext({
      integrationStatus: known?.status,
      integrationFetchedAt: known?.fetchedAt,
      connectionCapabilityContract,
      imessage: neighbours.messages.buildFastLocalIMessageStatus(),
      canSendLocalWorkspace,
      now: now(),
    })
  }
}
