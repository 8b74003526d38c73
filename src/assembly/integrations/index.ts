/**
 * The person's accounts with other services: which are connected, the Google accounts with their saved copies, and
 * mail.
 */
import { join } from 'node:path'
import { connectionsFeature } from '../../features/integrations/connections'
import { createGoogleScope, type GoogleScoped } from '../../features/integrations/googleRequests'
import { mailFeature } from '../../features/integrations/mail'
import { createConnections } from '../../lib/integrations/connections/connections'
import {
  createLocalIMessageStatus,
  type LocalIMessage,
} from '../../lib/integrations/connections/localIMessageStatus'
import {
  createIntegrationsStatusCache,
  type IntegrationsStatusStore,
} from '../../lib/integrations/connections/statusCache'
import {
  createGoogleAccounts,
  type GoogleAccounts,
} from '../../lib/integrations/google/accounts/googleAccounts'
import { createGoogleCaches, type GoogleCaches } from '../../lib/integrations/google/cache/googleCaches'
import { createMailService, type MailService } from '../../lib/integrations/mail/mailService'
import type { Areas } from '..'

export interface IntegrationsArea
  extends GoogleCaches,
    Pick<IntegrationsStatusStore, 'integrationConnectedHint'>,
    Pick<MailService, 'loadInboxSnapshot'> {
  /** The only store of the status: every part that learns it writes it here. */
  status: IntegrationsStatusStore
  messages: LocalIMessage
  accounts: GoogleAccounts
  googleScoped: GoogleScoped
}

export function assembleIntegrations(areas: Areas): IntegrationsArea {
  const { dataFolder, files, home, machine, telemetry } = areas.launch
  const { queueFileOperation, queueFileWrite } = files
  const { logTelemetry } = telemetry
  const { getConfigPayloadAsync, links } = areas.account
  const { apiJson, googleApiJson } = areas.backend
  const { bridge, isTrustedSender } = areas.security
  const { googleSessionGuard, googleProjectContext } = areas.googleSession
  const { openOrdinaryExternal } = links

  const status = createIntegrationsStatusCache({ home, queueFileWrite })
  const { integrationConnectedHint } = status
  const messages = createLocalIMessageStatus({
    home,
    machine,
    stateFile: join(dataFolder, 'imessage-local-status.json'),
    queueFileWrite,
    runProcessCapture: areas.application.runProcessCapture,
  })
  const caches = createGoogleCaches({ home, guard: googleSessionGuard, queueFileOperation })
  const accounts = createGoogleAccounts({
    caches,
    contextKey: googleSessionGuard.contextKey,
    getConfigPayloadAsync,
    googleApiJson,
    openOrdinaryExternal,
  })
  const connections = createConnections({
    status,
    messages,
    disconnectGoogleProduct: accounts.disconnectGoogleProduct,
    getConfigPayloadAsync,
    apiJson,
    googleApiJson,
    openOrdinaryExternal,
    logTelemetry,
  })
  const mail = createMailService({
    googleMailCache: caches.googleMailCache,
    integrationConnectedHint,
    noteInboxSnapshot: areas.notifications.sources.noteInboxSnapshot,
    getConfigPayloadAsync,
    googleApiJson,
    logTelemetry,
  })

  const googleScoped = createGoogleScope({ isTrustedSender, googleProjectContext, googleSessionGuard })
  connectionsFeature({ bridge, googleScoped, connections, accounts })
  mailFeature({ bridge, googleScoped, mail })

  const { loadInboxSnapshot } = mail
  return { ...caches, status, messages, accounts, googleScoped, integrationConnectedHint, loadInboxSnapshot }
}
