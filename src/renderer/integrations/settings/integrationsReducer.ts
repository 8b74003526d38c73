import {
  INTEGRATION_IDS,
  type IntegrationId,
  statusKeyOf,
} from '../../../lib/integrations/connections/integrationIds'
import type { GmailAccount } from '../../../types'

export { INTEGRATION_IDS, type IntegrationId, statusKeyOf }

/** A feature of this Mac, not an online account. */
export const isLocal = (id: IntegrationId): boolean => id === 'imessage'

/** The business and project for the section's requests. Without a business its id is empty. */
export interface Scope {
  businessId: string
  projectId: string
}

export interface IMessageStatus {
  checks?: { chat_db_exists?: boolean; chat_db_readable?: boolean; messages_automation?: boolean }
  issues?: string[]
}

export interface IntegrationsState {
  /** The first refresh is over. */
  isReady: boolean
  isRefreshing: boolean
  isStale: boolean
  /** The section's single line of news. */
  notice: string
  statuses: Readonly<Record<string, boolean>>
  connecting: readonly IntegrationId[]
  disconnecting: readonly IntegrationId[]
  /** The service whose "Disconnect" needs a second press. */
  confirming?: IntegrationId
  imessage?: IMessageStatus
  isCoachOpen: boolean
  localAction: 'idle' | 'open-settings' | 'trigger-permission'
  gmailAccounts: readonly GmailAccount[]
  /** The id of the Gmail account that is being connected. */
  gmailConnecting?: string
}

export const initialIntegrations: IntegrationsState = {
  isReady: false,
  isRefreshing: false,
  isStale: false,
  notice: '',
  statuses: {},
  connecting: [],
  disconnecting: [],
  isCoachOpen: false,
  localAction: 'idle',
  gmailAccounts: [],
}

export type IntegrationsEvent =
  | { type: 'status'; id: IntegrationId; value: boolean }
  | { type: 'connecting' | 'disconnecting'; id: IntegrationId; active: boolean }
  | { type: 'confirmed'; statuses: IntegrationsState['statuses']; isStale: boolean }
  | { type: 'gmailAccounts'; accounts: readonly GmailAccount[] }
  | { type: 'expireConfirmation'; id: IntegrationId }
  | { type: 'pollExpired' }

/** Only changes that depend on the current state. All others set a field. */
export function integrationsReducer(state: IntegrationsState, event: IntegrationsEvent): IntegrationsState {
  switch (event.type) {
    case 'status':
      return { ...state, statuses: { ...state.statuses, [statusKeyOf(event.id)]: event.value } }
    case 'connecting':
    case 'disconnecting': {
      const others = state[event.type].filter(id => id !== event.id)
      return { ...state, [event.type]: event.active ? [...others, event.id] : others }
    }
    case 'confirmed': {
      // An outdated status can't confirm a new sign-in.
      const isConfirmed = (id: IntegrationId) =>
        event.statuses[statusKeyOf(id)] && (isLocal(id) || !event.isStale)
      return { ...state, connecting: state.connecting.filter(id => !isConfirmed(id)) }
    }
    case 'gmailAccounts': {
      const hasArrived = event.accounts.some(({ accountId }) => accountId === state.gmailConnecting)
      return { ...state, gmailAccounts: event.accounts, ...(hasArrived && { gmailConnecting: undefined }) }
    }
    case 'expireConfirmation':
      return state.confirming === event.id ? { ...state, confirming: undefined } : state
    case 'pollExpired':
      return {
        ...state,
        connecting: [],
        gmailConnecting: undefined,
        notice:
          'Connect did not finish in time. If you completed sign-in in the browser, use Refresh to check.',
      }
  }
}
