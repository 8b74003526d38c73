/** Counts and ranks the saved mail of all accounts before the model sees any of it. */
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import {
  MAIL_FROM_CHARS,
  MAIL_LIMIT,
  MAIL_SNIPPET_CHARS,
  MAIL_SNIPPETS,
  MAIL_SUBJECT_CHARS,
} from '../knobs/limits'

export interface MailSummary {
  from: string
  subject: string
  when: string
  at?: number
  unread: boolean
  snippet: string
}

export interface ReplyableEmail extends MailSummary {
  /** The mail's number in the list that the model reads, from 1. */
  n: number
  id: string
  name: string
  address: string
}

export interface MailSender {
  name: string
  count: number
  unread: number
  newest: MailSummary
}

export type HomeMailFacts = ReturnType<typeof buildMailFacts>

interface SavedMail {
  message: Fields
  at?: number
  unread: boolean
}

const DAY = { month: 'short', day: 'numeric' } as const
const WEEKDAY = { weekday: 'short', ...DAY } as const
const TIME = { hour: 'numeric', minute: '2-digit' } as const
const ENTITIES = { '#39': "'", apos: "'", quot: '"', amp: '&', lt: '<', gt: '>', nbsp: ' ' }

/** Null when no email is saved. */
export function pickCachedMail(cache: unknown, now = Date.now(), timeZone?: string): HomeMailFacts | null {
  const merged = mergeCachedMail(cache)
  return merged.sorted.length > 0 ? buildMailFacts(merged, now, timeZone) : null
}

function mergeCachedMail(cache: unknown) {
  const mails = new Map<string, SavedMail>()
  const syncs: number[] = []
  for (const [view, entry] of Object.entries(recordOf(recordOf(cache).views))) {
    const { messages, updatedAt } = recordOf(entry)
    const syncedAt = timeOf(updatedAt)
    if (listOf(messages).length > 0 && syncedAt !== undefined) syncs.push(syncedAt)
    for (const message of listOf(messages).filter(isRecord)) {
      const key = String(message.id || [message.from, message.subject, message.date].join('|'))
      const mail = mails.get(key) ?? { message, at: timeOf(message.date), unread: Boolean(message.unread) }
      mail.unread ||= /(^|:)unread$/.test(view)
      mails.set(key, mail)
    }
  }
  syncs.sort((one, other) => one - other)
  const rank = ({ at = Number.MIN_SAFE_INTEGER }: SavedMail) => at
  const sorted = [...mails.values()].sort((one, other) => rank(other) - rank(one))
  return { sorted, syncedAt: syncs.at(-1), oldestSyncAt: syncs.at(0) }
}

function buildMailFacts(
  { sorted, syncedAt, oldestSyncAt }: ReturnType<typeof mergeCachedMail>,
  now: number,
  timeZone?: string,
) {
  function dateAs(form: Intl.DateTimeFormatOptions) {
    const { format } = new Intl.DateTimeFormat('en-US', { ...form, timeZone })
    // The model would copy the narrow no-break space before AM.
    return (at?: number) => (at === undefined ? '' : format(at).replace(/\s/g, ' '))
  }
  const readableDate = dateAs({ ...WEEKDAY, year: 'numeric', ...TIME })
  const dayKey = dateAs({ ...DAY, year: 'numeric' })
  const isToday = (at?: number) => dayKey(at) === dayKey(now)

  const emails = sorted.map((mail, index) => summaryOf(mail, index + 1, readableDate(mail.at)))
  const unread = emails.filter(email => email.unread)
  const today = emails.filter(({ at }) => isToday(at))
  const replyable = emails.slice(0, MAIL_LIMIT)
  return {
    newest: emails[0]!,
    newestUnread: unread.at(0) ?? null,
    oldestUnread: unread.at(-1) ?? null,
    newestToday: today.at(0) ?? null,
    unreadNewest: unread.slice(0, 5),
    total: emails.length,
    unreadCount: unread.length,
    todayCount: today.length,
    senders: sendersOf(emails),
    // Mail is complete only up to the oldest sync. These dates have no year, which the model would take for a count.
    syncedToday: isToday(oldestSyncAt),
    syncedDay: dateAs(DAY)(oldestSyncAt) || 'an unknown day',
    syncedTime: dateAs(TIME)(oldestSyncAt) || 'an unknown time',
    updatedAt: dateAs({ ...WEEKDAY, ...TIME })(syncedAt) || 'unknown',
    today: dateAs(WEEKDAY)(now),
    messages: replyable.map(
      (email): MailSummary => (email.n <= MAIL_SNIPPETS ? email : { ...email, snippet: '' }),
    ),
    replyable,
  }
}

function summaryOf({ message, at, unread }: SavedMail, n: number, sentOn: string): ReplyableEmail {
  const from = cleanText(message.from)
  const fromName = cleanText(message.fromName)
  const fromEmail = cleanText(message.fromEmail)
  const address = fromEmail || (/<([^>]+)>/.exec(from)?.[1] ?? '')
  return {
    n,
    id: String(message.id ?? ''),
    name: fromName || from.replace(/<[^>]*>|"/g, '').trim() || address || from,
    address,
    from: (fromName && fromEmail ? `${fromName} <${fromEmail}>` : from || fromName).slice(0, MAIL_FROM_CHARS),
    subject: cleanText(message.subject).slice(0, MAIL_SUBJECT_CHARS) || '(no subject)',
    when: sentOn || cleanText(message.date).slice(0, 60) || 'date unknown',
    at,
    unread,
    snippet: cleanText(message.snippet).slice(0, MAIL_SNIPPET_CHARS),
  }
}

function sendersOf(emails: ReplyableEmail[]): MailSender[] {
  const senders = new Map<string, MailSender>()
  for (const email of emails) {
    const key = (email.address || email.name).toLowerCase()
    const sender = senders.get(key) ?? { name: email.name.slice(0, 60), count: 0, unread: 0, newest: email }
    senders.set(key, { ...sender, count: sender.count + 1, unread: sender.unread + Number(email.unread) })
  }
  return [...senders.values()].sort((one, other) => other.count - one.count)
}

/** Removes the invisible spacers and the entities that newsletters are full of. */
const cleanText = (value: unknown): string =>
  Object.entries(ENTITIES)
    .reduce(
      (text, [entity, character]) => text.replaceAll(`&${entity};`, character),
      String(value ?? '').replace(/\u034f|[\u00ad\u200b-\u200f\u2060\ufeff]/g, ''),
    )
    .replace(/\s+/g, ' ')
    .trim()

/** An email's date may end in the name of its time zone. */
function timeOf(date: unknown): number | undefined {
  const time = Date.parse(textOf(date).replace(/\([^()]*\)\s*$/, ''))
  return Number.isNaN(time) ? undefined : time
}
