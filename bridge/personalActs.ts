/**
 * What the person says, sends or changes elsewhere in their own name, and mostly can't take back. A page that still shows
 * somebody else's things is refused: the act would be the next person's. What ends or undoes something, works only on this
 * computer or compares the account itself isn't here.
 */
import type { Refusal } from '../src/lib/base/answers'
import type { Answer, OneWayName, RequestName } from './main'

/** The requests whose answer can be a refusal, and the starts of a turn. Each area has a status of its own. */
type ActName =
  | { [Name in RequestName]: Refusal & { status: never } extends Answer<Name> ? Name : never }[RequestName]
  | Extract<OneWayName, `start${string}Chat`>

const names: ActName[] = [
  // Chats with engines in the cloud.
  'startChat',
  'startBusinessChat',
  'startNuvro2Chat',
  'startCursorChat',

  // Mail, calendars and customers.
  'startIntegration',
  'disconnectIntegration',
  'googleAccounts',
  'inboxAction',
  'inboxSend',
  'inboxBulkArchive',
  'respondCalendarEvent',
  'changeCalendarEvent',
  'createCalendarEvent',
  'crmInstall',
  'crmDeskSend',
  'crmDeskMark',
  'crmDeskImport',

  // Documents, and folders in the cloud.
  'publishDoc',
  'updatePublishedDoc',
  'exportDocGdoc',
  'syncCloudFolder',

  // The feed of a business.
  'feedDecide',
  'feedReply',
  'feedWork',
  'feedSend',
  'feedSay',
  'feedForgetNote',
  'feedTalkStream',
]

export const personalActs: ReadonlySet<string> = new Set(names)
