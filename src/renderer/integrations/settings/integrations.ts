/** Connects and disconnects services while their section of the settings is shown. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { isRecord } from '../../../lib/base/json/json'
import type { Result } from '../../../types'
import { lastRefreshText } from '../../engines/view/engineTexts'
import { thrownText } from '../../settings/thrownText'
import { markActiveGmailAccount, readActiveGmailAccount } from '../mail/activeGmailAccount'
import {
  type IntegrationId,
  type IntegrationsEvent,
  type IntegrationsState,
  initialIntegrations,
  integrationsReducer,
  isLocal,
  type Scope,
  statusKeyOf,
} from './integrationsReducer'

const CONNECT_POLL_MS = 3000
const CONNECT_WAIT_MS = 120_000
const CONFIRMATION_MS = 5000
const LOAD_FAILED = 'Failed to load integrations.'

type Needed =
  | 'getIntegrationStatus'
  | 'getGmailAccounts'
  | 'startIntegration'
  | 'disconnectIntegration'
  | 'openIMessagePermissions'
  | 'triggerIMessagePermission'
type StatusAnswer = Awaited<ReturnType<Bridge['getIntegrationStatus']>>
type GmailAnswer = Awaited<ReturnType<Bridge['getGmailAccounts']>>

export function createIntegrations(bridge: Pick<Bridge, Needed>, { businessId, projectId }: Scope) {
  const state = createStore<IntegrationsState>(() => initialIntegrations)
  const dispatch = (event: IntegrationsEvent) =>
    state.setState(known => integrationsReducer(known, event), true)
  const tell = (notice: string) => state.setState({ notice })
  const noteIMessage = (status: unknown) => isRecord(status) && state.setState({ imessage: status })
  let latestRefresh = 0
  let isOpen = true
  let connectWait: ReturnType<typeof setTimeout> | undefined
  let confirmation: ReturnType<typeof setTimeout> | undefined

  /** A quiet refresh keeps the notice, which the person may be reading. */
  async function refreshIntegrations({ isQuiet = false } = {}): Promise<void> {
    const id = ++latestRefresh
    if (!isQuiet) state.setState({ isRefreshing: true, notice: '' })
    const asked = bridge.getGmailAccounts({ businessId, projectId }).catch(() => undefined)
    const answer: StatusAnswer = await bridge.getIntegrationStatus().catch(refusal(LOAD_FAILED))
    if (id !== latestRefresh) return
    const { ok, status = ok ? {} : undefined, stale: isStale = false } = answer
    const statuses =
      status &&
      Object.fromEntries(Object.entries(status).map(([key, connection]) => [key, isConnected(connection)]))
    state.setState({ isReady: true, isStale, ...(statuses && { statuses }) })
    noteIMessage(answer.local?.imessage)
    if (ok && statuses) dispatch({ type: 'confirmed', statuses, isStale })
    const news = statusNotice(answer)
    if (news) tell(news)

    const gmail = await asked
    if (id !== latestRefresh) return
    if (gmail?.ok)
      dispatch({
        type: 'gmailAccounts',
        accounts: markActiveGmailAccount(gmail.accounts ?? [], readActiveGmailAccount()),
      })
    const gmailNews = gmailNotice(gmail, ok && !isStale)
    state.setState({ isRefreshing: false, ...(gmailNews && { notice: gmailNews }) })
  }

  /** The person signs in in their browser, so only the status tells when they are done. */
  function awaitConnection(giveUpAt = Date.now() + CONNECT_WAIT_MS): void {
    clearTimeout(connectWait)
    const { connecting, gmailConnecting } = state.getState()
    if (!isOpen || (connecting.length === 0 && !gmailConnecting)) return
    if (Date.now() >= giveUpAt) dispatch({ type: 'pollExpired' })
    else {
      const wait = setTimeout(async () => {
        await refreshIntegrations({ isQuiet: true })
        if (connectWait === wait) awaitConnection(giveUpAt)
      }, CONNECT_POLL_MS)
      connectWait = wait
    }
  }

  async function connectIntegration(id: IntegrationId, accountId?: string): Promise<void> {
    const markConnecting = (active: boolean) =>
      accountId
        ? state.setState({ gmailConnecting: active ? accountId : undefined })
        : dispatch({ type: 'connecting', id, active })
    markConnecting(true)
    const inUse = id === 'gmail' ? state.getState().gmailAccounts.find(({ active }) => active) : undefined
    const failure = 'Could not open the connect link.'
    const answer: Result<{ status?: unknown }> = await bridge
      .startIntegration(id, accountId ?? inUse?.accountId, businessId, projectId)
      .catch(refusal(failure))
    if (isLocal(id)) {
      state.setState({ isCoachOpen: true })
      noteIMessage(answer.status)
    }
    if (answer.ok) {
      await refreshIntegrations()
      awaitConnection()
    } else {
      tell(answer.error || failure)
      markConnecting(false)
    }
  }

  /** The first press only asks for confirmation. */
  async function disconnectIntegrationRow(id: IntegrationId): Promise<void> {
    const { confirming, statuses } = state.getState()
    clearTimeout(confirmation)
    state.setState({ confirming: confirming === id ? undefined : id })
    if (confirming !== id) {
      confirmation = setTimeout(dispatch, CONFIRMATION_MS, { type: 'expireConfirmation', id })
      return
    }
    dispatch({ type: 'disconnecting', id, active: true })
    dispatch({ type: 'status', id, value: false })
    const failure = 'Could not disconnect. Try again.'
    const answer: Result<{ notice?: string }> = await bridge
      .disconnectIntegration(id, businessId, projectId)
      .catch(refusal(failure))
    if (!answer.ok) dispatch({ type: 'status', id, value: statuses[statusKeyOf(id)] === true })
    const news = answer.ok ? answer.notice : answer.error || failure
    const refreshed = refreshIntegrations()
    if (news) await refreshed.then(() => tell(news))
    dispatch({ type: 'disconnecting', id, active: false })
  }

  async function coach(
    localAction: IntegrationsState['localAction'],
    call: () => Promise<Result<{ status?: unknown }>>,
    failure: string,
  ) {
    state.setState({ isCoachOpen: true, localAction })
    const answer: Result<{ status?: unknown }> = await call().catch(refusal(failure))
    noteIMessage(answer.status)
    if (!answer.ok) tell(answer.error || failure)
    else if (localAction === 'trigger-permission') await refreshIntegrations()
    state.setState({ localAction: 'idle' })
  }

  return {
    state,
    refreshIntegrations,
    connectIntegration,
    disconnectIntegrationRow,
    openIMessageSettings: () =>
      coach('open-settings', bridge.openIMessagePermissions, 'Could not open permission settings.'),
    allowMessagesPermission: () =>
      coach('trigger-permission', bridge.triggerIMessagePermission, 'Permission was not granted yet.'),
    /** Loads the section. Returns the function that stops its timers. */
    open(): () => void {
      isOpen = true
      void refreshIntegrations()
      return () => {
        isOpen = false
        clearTimeout(connectWait)
        clearTimeout(confirmation)
      }
    },
  }
}

const refusal =
  (fallback: string) =>
  (error: unknown): Result => ({ ok: false, error: thrownText(error, fallback) })

function statusNotice({ ok, error, authExpired, stale, cachedAt = 0 }: StatusAnswer): string {
  if (!ok) return error || (authExpired ? 'Session expired. Sign in again.' : LOAD_FAILED)
  if (!stale) return ''
  return cachedAt > 0
    ? `Showing connection status last confirmed ${lastRefreshText(cachedAt, Date.now())}. Refresh to retry.`
    : 'Showing last known integration status. Refresh again in a moment.'
}

function gmailNotice(answer: GmailAnswer | undefined, isStatusFresh: boolean): string {
  if (answer?.ok) return ''
  if (answer?.authExpired) return answer.error || 'Session expired. Sign in again to load Gmail accounts.'
  if (answer?.accessDenied) return answer.error || 'This business is not available to this login.'
  return isStatusFresh
    ? 'Could not refresh Gmail accounts. Showing last confirmed accounts. Refresh to retry.'
    : ''
}

/** The backend uses both forms. */
const isConnected = (connection: unknown) =>
  (isRecord(connection) ? connection.connected : connection) === true
