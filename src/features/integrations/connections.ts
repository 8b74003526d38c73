import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import type { ConnectionRequest, Connections } from '../../lib/integrations/connections/connections'
import { integrationIdOf, isGoogleScoped } from '../../lib/integrations/connections/integrationIds'
import type { GoogleAccounts } from '../../lib/integrations/google/accounts/googleAccounts'
import type { PageMessage } from '../../lib/security/pages'
import type { Result } from '../../types'
import type { GoogleScoped } from './googleRequests'

export interface ConnectionsFeatureNeeds {
  bridge: MainBridge
  googleScoped: GoogleScoped
  connections: Connections
  accounts: GoogleAccounts
}

export function connectionsFeature({
  bridge,
  googleScoped,
  connections,
  accounts,
}: ConnectionsFeatureNeeds): void {
  const forIntegration =
    <Answer extends Result>(work: (request: ConnectionRequest) => Promise<Answer>) =>
    (payload: { id: string; accountId?: string; projectId?: string }, message: PageMessage) => {
      const id = integrationIdOf(payload?.id)
      if (!id) return refuse('unknown integration')
      const request = { ...payload, id, businessId: '' }
      // Without a sign-in, the work itself answers that one is needed.
      const options = { allowAnonymous: true, isWrite: true }
      return isGoogleScoped(id) ? googleScoped(work, options)(request, message) : work(request)
    }

  bridge.handle('getIntegrationStatus', connections.status)
  bridge.handle('startIntegration', forIntegration(connections.connect))
  bridge.handle('disconnectIntegration', forIntegration(connections.disconnect))
  bridge.handle('googleAccounts', googleScoped(accounts.handleGoogleAccounts))
  bridge.handle('getGmailAccounts', googleScoped(accounts.listGmailAccounts))
}
