import type { Refusal } from '../../src/lib/base/answers'
import type {
  CalendarCreateEventPayload,
  CalendarCreateEventResult,
  CalendarEventDetail,
  CalendarEventRespondResult,
  CalendarSnapshot,
  CareerXpSnapshot,
  CrmDeskMarkRequest,
  CrmDeskResult,
  CrmDeskSendRequest,
  CrmDeskSendResult,
  CrmDeskToday,
  CrmImportResult,
  CrmInstallResult,
  CrmWorkspacesResult,
  GmailAccountsResult,
  GoogleAccountsRequest,
  GoogleAccountsResult,
  InboxActionResult,
  InboxBulkArchiveResult,
  InboxMessageDetail,
  InboxSendResult,
  InboxSnapshot,
  InboxView,
  IntegrationStatusAnswer,
  LocalIMessageStatus,
  Result,
} from '../../src/types'
import { bareRequest, request } from '../kinds'

/** For whom a request is made. By default only for the person. */
interface OnBehalf {
  businessId?: string
  projectId?: string
}

interface InAccount extends OnBehalf {
  accountId?: string
}

/** Accounts of other services that the person has connected: mail, calendars and the customer list. */
export const integrations = {
  getIntegrationStatus: bareRequest<IntegrationStatusAnswer>().on('tarquen:integrations-status'),
  startIntegration: request<InAccount & { id: string }, Result<{ status?: LocalIMessageStatus }>>()
    .on('tarquen:integrations-start')
    .args('id', 'accountId', 'businessId', 'projectId'),
  disconnectIntegration: request<
    OnBehalf & { id: string },
    Result<{ authExpired?: boolean; notice?: string }>
  >()
    .on('tarquen:integrations-disconnect')
    .args('id', 'businessId', 'projectId'),
  googleAccounts: request<OnBehalf & GoogleAccountsRequest, GoogleAccountsResult>(),

  // Mail.
  getGmailAccounts: request<OnBehalf | undefined, GmailAccountsResult>().on('tarquen:gmail-accounts'),
  getInboxSnapshot: request<
    | (InAccount & { view?: InboxView | (string & {}); limit?: number; query?: string; cacheOnly?: boolean })
    | undefined,
    InboxSnapshot | Refusal
  >().on('tarquen:inbox-snapshot'),
  getInboxMessage: request<InAccount & { id: string }, InboxMessageDetail>().on('tarquen:inbox-message'),
  inboxAction: request<
    InAccount & { action: 'archive' | 'read' | 'unread' | 'trash'; id: string },
    InboxActionResult
  >(),
  inboxSend: request<
    InAccount & {
      to: string
      subject: string
      body: string
      cc?: string
      threadId?: string
      replyToMessageId?: string
    },
    InboxSendResult
  >(),
  inboxBulkArchive: request<
    (InAccount & { views?: string[]; limit?: number }) | undefined,
    InboxBulkArchiveResult
  >(),

  // Calendars.
  getCalendarSnapshot: request<
    | (OnBehalf & { days?: number; pastDays?: number; cacheOnly?: boolean; waitForApple?: boolean })
    | undefined,
    CalendarSnapshot
  >().on('tarquen:calendar-snapshot'),
  getCalendarEventDetail: request<InAccount & { id: string; provider?: string }, CalendarEventDetail>().on(
    'tarquen:calendar-event-detail',
  ),
  respondCalendarEvent: request<
    InAccount & {
      id: string
      provider?: string
      responseStatus?: 'accepted' | 'declined' | 'tentative'
    },
    CalendarEventRespondResult
  >().on('tarquen:calendar-respond-event'),
  changeCalendarEvent: request<
    InAccount & {
      id: string
      action: 'cancel' | 'reschedule'
      summary?: string
      start?: string
      end?: string
      scope?: 'occurrence' | 'series'
    },
    Result<{ unsupported?: boolean; unsupportedScope?: boolean; scope?: 'occurrence' | 'series' }>
  >().on('tarquen:calendar-change-event'),
  createCalendarEvent: request<CalendarCreateEventPayload, CalendarCreateEventResult>().on(
    'tarquen:calendar-create-event',
  ),
  getCareerXpSnapshot: bareRequest<CareerXpSnapshot>().on('tarquen:career-xp-snapshot'),

  // Customers: a list on this computer, and the desk that a business shares.
  crmMutate: request<
    {
      op: 'add' | 'update' | 'log'
      identifier?: string
      values?: Record<string, string>
      projectPath?: string
    },
    Result<{ op?: string; output?: string }>
  >(),
  crmMakeView: request<
    { request: string; useAi?: boolean; projectPath?: string },
    Result<{ slug?: string; name?: string; source?: 'ai' | 'keywords'; count?: number | null }>
  >(),
  crmWorkspaces: bareRequest<CrmWorkspacesResult>(),
  crmInstall: request<{ businessId: string }, CrmInstallResult>(),
  crmDeskToday: request<{ businessId?: string } | undefined, CrmDeskToday>(),
  crmDeskSend: request<CrmDeskSendRequest & { businessId?: string }, CrmDeskSendResult>(),
  crmDeskMark: request<CrmDeskMarkRequest & { businessId?: string }, CrmDeskResult>(),
  crmDeskCheckReplies: request<{ businessId?: string } | undefined, unknown>(),
  crmDeskImport: request<{ text: string; businessId?: string }, CrmImportResult>(),
}
