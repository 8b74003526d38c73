/** Mail, calendars and the accounts behind them. */
import type { Result } from './result'

export interface LocalIMessageStatus {
  connected: boolean
  checks: {
    macos: boolean
    chat_db_exists: boolean
    chat_db_readable: boolean
    /** These three are null if no program was run to check them. */
    sqlite3_available: boolean | null
    osascript_available: boolean | null
    messages_automation: boolean | null
  }
  /** Steps for the person, in order. */
  issues: string[]
  /** When the permission was last confirmed. */
  confirmedAt?: number
  /** Only a full check can determine this. */
  deferred?: boolean
}

export type IntegrationStatusAnswer = Result<{
  authExpired?: boolean
  status?: Record<string, boolean | { connected?: boolean }>
  local?: { imessage?: LocalIMessageStatus }
  /** The backend couldn't be read: this is its answer from `cachedAt`. */
  stale?: boolean
  cachedAt?: number
  latencyMs?: number
}>

export type GoogleProduct = 'gmail' | 'calendar' | 'drive'

export interface GoogleAccount {
  account_id: string
  email: string
  display_name: string
  products: Partial<Record<GoogleProduct, { connected: boolean; reauth_required?: boolean }>>
}

export interface GoogleAccountsRequest {
  action:
    | 'list'
    | 'start'
    | 'startStatus'
    | 'defaults'
    | 'rename'
    | 'disconnect'
    | 'assignBusiness'
    | 'businessStatus'
  accountId?: string
  businessId?: string
  products?: GoogleProduct[]
  displayName?: string
  next?: string
  state?: string
}

/** One type for all actions on accounts; each action fills its own fields. */
export interface GoogleAccountsResult {
  ok: boolean
  /** The backend has no list of accounts. */
  unsupported?: boolean
  /** The sign-in has expired. */
  expired?: boolean
  error?: string
  notice?: string
  cleanupPending?: boolean
  accounts?: GoogleAccount[]
  /** The account chosen for each product, and the one in use. */
  defaults?: Partial<Record<GoogleProduct, string | null>>
  resolved?: Partial<Record<GoogleProduct, string | null>>
  business?: { business_id: string; account_id: string | null } | null
  account_id?: string
  /** Identifies a running sign-in. */
  state?: string
  status?: 'pending' | 'connected' | 'error' | (string & {})
  email?: string
  products?: GoogleProduct[] | null
  missing?: GoogleProduct[]
  failed?: string[]
  cleanup_incomplete?: boolean
  business_assignment_unknown?: boolean
  google?: { connected: boolean; account_id?: string | null; email?: string | null }
}

export interface GmailAccount {
  accountId: string
  email: string
  displayName: string
  active: boolean
}

export type GmailAccountsResult = Result<{
  accounts?: GmailAccount[]
  count?: number
  authExpired?: boolean
  accessDenied?: boolean
}>

export type InboxView =
  'inbox' | 'primary' | 'unread' | 'important' | 'starred' | 'social' | 'promotions' | 'updates'

export interface InboxMessage {
  id: string
  threadId: string
  subject: string
  from: string
  fromName: string
  fromEmail: string
  to: string
  date: string
  snippet: string
}

export interface InboxSnapshot {
  ok: boolean
  connected?: boolean
  view?: InboxView | (string & {})
  query?: string
  messages: InboxMessage[]
  total?: number
  updatedAt?: string
  /** A saved copy, because reading failed. */
  stale?: boolean
  /** A saved copy, as requested. */
  cached?: boolean
  offline?: boolean
  error?: string
}

export type InboxMessageDetail = Result<{
  id?: string
  body?: string
  to?: string
  cc?: string
  labels?: string[]
  attachments?: { filename: string; size: number }[]
}>

export type InboxActionResult = Result<{
  action?: string
  id?: string
}>

export type InboxSendResult = Result

export type InboxBulkArchiveResult = Result<{
  archived?: number
  failed?: number
  byView?: Record<string, { found: number; archived: number; failed: number }>
}>

export type CalendarProvider = 'google-calendar' | 'apple-calendar'

export interface CalendarEvent {
  id: string
  summary: string
  /** As the calendar gives it: a time, or a day for whole days. */
  start: string
  end: string
  location: string
  description: string
  htmlLink?: string
  source: CalendarProvider | (string & {})
  calendarName: string
  accountId?: string
  accountEmail?: string
  status?: string
  allDay: boolean
  /** The first guests; `attendeeCount` tells how many there are. */
  attendees?: string[]
  attendeeCount?: number
}

export interface CalendarAttendee {
  email: string
  responseStatus: string
}

export type CalendarEventDetail = Result<{
  id?: string
  status?: string
  /** The first guests; `attendeeTotal` tells how many there are. */
  attendees?: CalendarAttendee[]
  attendeeTotal?: number
}>

export type CalendarEventRespondResult = Result<{
  id?: string
  responseStatus?: string
  summary?: string
}>

export interface CalendarSourceStatus {
  id: CalendarProvider
  name: string
  connected: boolean
  /** On this computer. */
  local?: boolean
  writable: boolean
  status: 'connected' | 'not_connected' | 'available' | 'not_available' | 'error' | (string & {})
  detail: string
  /** Set for an error that won't pass by itself. */
  code?: 'signed_out' | 'not_connected'
}

export interface CalendarSnapshot {
  ok: boolean
  /** The local calendar hasn't answered yet. */
  applePending?: boolean
  connected?: boolean
  provider?: CalendarProvider | 'multi-calendar' | 'calendar' | 'calendar-cache' | (string & {})
  sources?: CalendarSourceStatus[]
  accounts?: string[]
  errors?: { account_id: string; code?: string; message?: string }[]
  /** An account couldn't be read. */
  partial?: boolean
  /** In order of their start; if there are too many, the ones nearest to now. */
  events: CalendarEvent[]
  total?: number
  days?: number
  pastDays?: number
  updatedAt?: string
  stale?: boolean
  cached?: boolean
  timezone?: string
  error?: string
}

export interface CalendarCreateEventPayload {
  summary?: string
  title?: string
  start: string
  end?: string
  provider?: CalendarProvider
  accountId?: string
  businessId?: string
  projectId?: string
  timezone?: string
  location?: string
  description?: string
}

export type CalendarCreateEventResult = Result<{
  event?: CalendarEvent
  snapshot?: CalendarSnapshot
}>
