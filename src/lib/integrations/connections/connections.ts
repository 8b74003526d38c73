/**
 * Which services are connected, and how to connect or disconnect one. The backend owns the connections: this only opens
 * sign-ins in the person's browser, reads the status, and requests disconnects.
 */
import type { IntegrationStatusAnswer, LocalIMessageStatus, Result } from '../../../types'
import type { MainConfig } from '../../account/configuration'
import { statusOfError } from '../../backend/apiCallTelemetry'
import type { ApiJson } from '../../backend/apiJson'
import { refuse } from '../../base/answers'
import { createSingleFlights } from '../../base/async/singleFlight'
import { firstText } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { isHttpUrl } from '../../base/text/webAddress'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { failureText, SIGNED_OUT_CONNECT_ERROR } from '../failureTexts'
import { DEFAULT_ACCOUNT, isAccountId } from '../google/accountId'
import type { GoogleAccounts } from '../google/accounts/googleAccounts'
import { type GoogleCallerNeeds, googleCaller } from '../google/googleCaller'
import { type IntegrationId, statusKeyOf } from './integrationIds'
import type { LocalIMessage } from './localIMessageStatus'
import { INTEGRATIONS_STATUS_TIMEOUT_MS, type IntegrationsStatusStore, rawKeyOf } from './statusCache'

const STATUS_FAILED = {
  expired: 'Session expired. Sign in again to refresh connection status.',
  denied: 'This login does not have access to connection status.',
  otherwise: 'Could not refresh connections. Use Refresh to try again.',
}

const DISCONNECT_FAILED = {
  expired: 'Session expired. Sign in again, then retry disconnect.',
  denied: 'This login does not have access to disconnect this integration.',
  otherwise: 'Could not disconnect. Your connection is unchanged. Try again.',
}

export interface ConnectionsNeeds extends GoogleCallerNeeds, Pick<GoogleAccounts, 'disconnectGoogleProduct'> {
  status: IntegrationsStatusStore
  messages: Pick<LocalIMessage, 'loaded' | 'buildFastLocalIMessageStatus' | 'buildLocalIMessageStatus'>
  apiJson: ApiJson
  openOrdinaryExternal: (url: string) => Promise<void>
  logTelemetry: LogTelemetry
}

export interface ConnectionRequest {
  id: IntegrationId
  accountId?: unknown
  businessId: string
}

export type Connections = ReturnType<typeof createConnections>

export function createConnections(needs: ConnectionsNeeds) {
  const { status: cache, messages, apiJson, openOrdinaryExternal, logTelemetry } = needs
  const shareRead = createSingleFlights<IntegrationStatusAnswer>()
  const loadConfig = () => needs.getConfigPayloadAsync({ includeCli: false })

  async function readStatus(config: MainConfig): Promise<IntegrationStatusAnswer> {
    const startedAt = Date.now()
    const key = rawKeyOf(config)
    await Promise.all([cache.readIntegrationsStatusCacheAsync(key), messages.loaded])
    const { revision } = cache.integrationsStatusCache
    const imessage = messages.buildFastLocalIMessageStatus()
    const answerOf = (status: object = {}) => ({
      status: { ...status, imessage: imessage.connected },
      local: { imessage },
      latencyMs: Date.now() - startedAt,
    })

    try {
      const options = { token: config.authToken, timeoutMs: INTEGRATIONS_STATUS_TIMEOUT_MS }
      const answer = await apiJson(config.backendUrl, '/api/integrations/status', options)
      if (!isRecord(answer)) throw new Error('The answer is no status.')
      if (revision !== cache.integrationsStatusCache.revision) throw new Error('A newer status is known.')
      const fresh = answerOf(answer)
      cache.writeIntegrationsStatusCache(key, fresh.status)
      return { ok: true, ...fresh, stale: false }
    } catch (error) {
      const known = await cache.readIntegrationsStatusCacheAsync(key)
      const refusal = statusOfError(error)
      return {
        ok: known !== null && refusal !== 401 && refusal !== 403,
        authExpired: refusal === 401,
        ...answerOf(known?.status),
        stale: known !== null,
        cachedAt: known?.fetchedAt ?? 0,
        error: failureText(error, STATUS_FAILED),
      }
    }
  }

  async function checkMessages(): Promise<Result<{ status: LocalIMessageStatus }>> {
    const status = await messages.buildLocalIMessageStatus()
    if (status.connected) return { ok: true, status }
    return { ok: false, status, error: status.issues[0] ?? 'iMessage needs local Mac permissions.' }
  }

  async function connectGmail({ accountId, businessId }: ConnectionRequest): Promise<Result> {
    const account_id = String(accountId ?? DEFAULT_ACCOUNT).trim()
    if (!isAccountId(account_id)) return refuse('use 1 to 32 lowercase letters, numbers, or hyphens')
    const caller = await googleCaller(needs, businessId)
    if (!caller) return refuse(SIGNED_OUT_CONNECT_ERROR)
    try {
      const started = await caller.call('/api/integrations/gmail/start', {
        method: 'POST',
        body: { account_id },
      })
      const link = firstText(started, ['auth_url', 'authorization_url', 'url'])
      if (!isHttpUrl(link)) return refuse('Gmail did not return a valid connect URL.')
      await openOrdinaryExternal(link)
      return { ok: true }
    } catch {
      return refuse('Could not start the Gmail connection. Try Connect again.')
    }
  }

  async function openWebSettings(id: IntegrationId): Promise<Result> {
    const { appUrl = '' } = await loadConfig()
    const link = `${appUrl.replace(/\/$/, '')}/dashboard/settings?focus=${encodeURIComponent(id)}`
    if (!isHttpUrl(link)) return refuse('invalid app URL')
    return openOrdinaryExternal(link).then(
      () => ({ ok: true }),
      () => refuse('Could not open your browser. Try Connect again.'),
    )
  }

  /** Otherwise, a disconnected service would reappear from the saved status while the backend can't be reached. */
  async function rememberAsOff(id: IntegrationId, key: string): Promise<void> {
    await cache.readIntegrationsStatusCacheAsync(key)
    // Read without a wait before the write, as another disconnect may have written meanwhile.
    const known = cache.remembered(key)
    cache.writeIntegrationsStatusCache(
      key,
      { ...known?.status, [statusKeyOf(id)]: false },
      known?.fetchedAt ?? 0,
    )
  }

  return {
    /** Simultaneous requests share one read. A failed one returns the last known status. */
    async status(): Promise<IntegrationStatusAnswer> {
      const config = await loadConfig()
      if (!config.authToken) return refuse(SIGNED_OUT_CONNECT_ERROR)
      return shareRead(rawKeyOf(config), () => readStatus(config))
    },

    async connect(request: ConnectionRequest): Promise<Result<{ status?: LocalIMessageStatus }>> {
      const { id } = request
      logTelemetry('integration_connect_started', { integrationId: id, count: 1 })
      const answer = await (id === 'imessage'
        ? checkMessages()
        : id === 'gmail'
          ? connectGmail(request)
          : openWebSettings(id))
      const counts = { successCount: Number(answer.ok), failureCount: Number(!answer.ok) }
      logTelemetry('integration_connect_result', { integrationId: id, ...counts })
      return answer
    },

    async disconnect({
      id,
      businessId,
    }: ConnectionRequest): Promise<Result<{ authExpired?: boolean; notice?: string }>> {
      const caller = await googleCaller(needs, businessId)
      if (!caller) return refuse(SIGNED_OUT_CONNECT_ERROR)
      if (id === 'imessage')
        return refuse('iMessage is a local Mac capability. Revoke it in macOS privacy settings.')
      const { call, config } = caller
      const route = `/api/integrations/${id}`
      try {
        let answer: Result = { ok: true }
        if (id === 'gmail' || id === 'google-calendar') answer = await needs.disconnectGoogleProduct(call, id)
        else if (id === 'google-drive') await call(route, { method: 'DELETE' })
        else await apiJson(config.backendUrl, route, { method: 'DELETE', token: config.authToken })
        if (answer.ok) await rememberAsOff(id, rawKeyOf(config))
        return answer
      } catch (error) {
        const refusal = refuse(failureText(error, DISCONNECT_FAILED, businessId))
        return statusOfError(error) === 401 ? { ...refusal, authExpired: true } : refusal
      }
    },
  }
}
