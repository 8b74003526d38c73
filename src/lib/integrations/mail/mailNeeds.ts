import type { NotificationSources } from '../../notifications/notificationSources'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { IntegrationsStatusStore } from '../connections/statusCache'
import type { GoogleMailCache } from '../google/cache/mailCache'
import type { GoogleCallerNeeds } from '../google/googleCaller'

export const MESSAGES_ROUTE = '/api/integrations/gmail/messages'
export const MAIL_TIMEOUT_MS = 10_000

export interface MailNeeds
  extends GoogleCallerNeeds,
    Pick<IntegrationsStatusStore, 'integrationConnectedHint'>,
    Pick<NotificationSources, 'noteInboxSnapshot'> {
  googleMailCache: Pick<GoogleMailCache, 'snapshot' | 'current' | 'read' | 'write' | 'prune'>
  logTelemetry: LogTelemetry
}

/** Without an account the backend chooses one. */
export interface InMailbox {
  accountId?: unknown
  businessId?: string
}

/** Returns a function that logs the end of the operation with its duration. */
export function timedLog(logTelemetry: LogTelemetry, kind: string) {
  const startedAt = Date.now()
  return (facts: object) => logTelemetry(kind, { ...facts, durationMs: Date.now() - startedAt })
}
