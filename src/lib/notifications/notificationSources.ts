/**
 * Other areas report what they have just read, or what has ended, and this decides whether it is news. Reported items
 * are remembered for this run, so that a polling view doesn't repeat them. Rows contain only counts, names and titles.
 */

import { DAY_MS, HOUR_MS, MINUTE_MS } from '../base/durations'
import { type Fields, firstText, hasText, listOf, numberOf, recordOf, textOf } from '../base/json/fields'
import { oneLine } from '../base/text/plainText'
import { pluralize } from '../base/text/pluralize'
import { type Notice, type NoticeInput, rowThreadId } from './notice'
import type { EmitResult, NotificationCenter } from './notificationCenter'

const SEEN_CAP = 500
const SOON_WINDOW_MS = 15 * MINUTE_MS
const SOON_SWEEP_MS = 5 * MINUTE_MS
const PERSONAL_SOURCES = ['inbox', 'crm', 'calendar']

export interface InboxSnapshot {
  ok: boolean
  view: string
  accountId?: string
  isSearch?: boolean
  total?: number
  messageCount?: number
}

export interface CalendarSnapshot {
  ok: boolean
  cached?: boolean
  stale?: boolean
  events?: readonly unknown[]
}

export interface MissionRunExit {
  missionId: string
  code?: number | null
  signal?: string | null
  /** The failure of the last tick, if the runner itself ended normally. */
  failure?: string | null
}

export type NotificationSources = ReturnType<typeof createNotificationSources>

/** Its functions never fail. They return null if there was no news. */
export function createNotificationSources(
  center: Pick<NotificationCenter, 'emit' | 'markReadWhere'>,
  now = Date.now,
  /** The signed-in person, in the form of `accountOwner`. */
  whoIsIn = async () => '',
  /** Cloud projects of other people. */
  othersProjectIds = async (): Promise<string[]> => [],
) {
  const inboxCounts = new Map<string, number>()
  let isNewReply = firstSight()
  let isNewOccurrence = firstSight()
  const isNewTick = firstSight()
  let calendar: Fields[] = []
  let sweep: NodeJS.Timeout | undefined

  const tell = (notice: NoticeInput): Promise<EmitResult | null> => center.emit(notice).catch(() => null)
  const tellPerson = async (notice: NoticeInput) => tell({ ...notice, meta: { owner: await whoIsIn() } })
  const tellAll = async (notices: NoticeInput[]) =>
    notices.length > 0 ? Promise.all(notices.map(tellPerson)) : null

  function soonNotice(event: Fields): NoticeInput[] {
    const start = new Date(event.start as string)
    const msLeft = start.getTime() - now()
    if (event.allDay || !(msLeft > 0 && msLeft <= SOON_WINDOW_MS)) return []
    const dedupeKey = `cal:${event.id || event.summary || 'event'}:${start.toISOString()}`
    if (!isNewOccurrence(dedupeKey)) return []
    return [
      {
        kind: 'calendar_soon',
        source: 'calendar',
        title: clip(textOf(event.summary)) || 'Upcoming event',
        body: `In ${pluralize(Math.max(1, Math.round(msLeft / MINUTE_MS)), 'minute')}.`,
        dedupeKey,
        action: { view: 'calendar', id: String(event.id ?? '') },
        ttlMs: DAY_MS,
      },
    ]
  }

  function replyNotice(person: Fields): NoticeInput[] {
    const id = String(person.id ?? '').trim()
    if (!id || !isNewReply(`${id}:${person.replyAt ?? ''}`)) return []
    const title = `${clip(firstText(person, ['name', 'email']) || 'Someone', 40)} replied`
    return [{ kind: 'crm_reply', source: 'crm', title, dedupeKey: `crm:${id}`, action: { view: 'crm', id } }]
  }

  /** Also removes the notices about other people's projects. */
  async function putAway(isOthers: (row: Notice) => boolean) {
    const projectIds = await othersProjectIds()
    const isGone = (row: Notice) => isOthers(row) || projectIds.includes(row.action?.projectId ?? '')
    return center.markReadWhere(unread => unread.filter(isGone).map(({ id }) => id)).catch(() => null)
  }

  const scanCalendar = () => tellAll(calendar.flatMap(soonNotice))
  const tellOfMission = (notice: NoticeInput) =>
    tell({ kind: 'mission_failed', source: 'mission', action: { view: 'teamHub' }, ...notice })

  return {
    /** An account's first listing only sets the count from which an increase is measured. */
    async noteInboxSnapshot({ ok, view, accountId, isSearch, total, messageCount }: InboxSnapshot) {
      const count = numberOf(total) ?? numberOf(messageCount)
      if (!ok || isSearch || view !== 'inbox' || count === null) return null
      const account = accountId || 'default'
      const rise = count - (inboxCounts.get(account) ?? count)
      inboxCounts.set(account, count)
      if (rise <= 0) return null
      return tellPerson({
        kind: 'inbox_new',
        source: 'inbox',
        title: pluralize(rise, 'new email'),
        dedupeKey: `inbox:${account}`,
        action: { view: 'inbox' },
        priority: 'digest',
        ttlMs: 48 * HOUR_MS,
      })
    },

    noteCrmDeskToday: (desk: unknown) =>
      tellAll(listOf(recordOf(desk).replies).map(recordOf).flatMap(replyNotice)),

    async noteCalendarSnapshot({ ok, cached, stale, events }: CalendarSnapshot) {
      if (!ok || (cached && stale)) return null
      calendar = listOf(events).map(recordOf)
      return scanCalendar()
    },

    /** The next person must not see notices about this one's mail, contacts, events and projects. */
    async forgetPerson() {
      inboxCounts.clear()
      calendar = []
      isNewReply = firstSight()
      isNewOccurrence = firstSight()
      return putAway(({ source }) => PERSONAL_SOURCES.includes(source))
    },

    /** Called at the start, as another person may have signed in while the application was closed. */
    async forgetOthers() {
      const person = await whoIsIn()
      return putAway(
        ({ source, meta }) =>
          PERSONAL_SOURCES.includes(source) && hasText(meta?.owner) && meta.owner !== person,
      )
    },

    /** A notice about a deleted chat leads nowhere. */
    forgetChat: (threadId: string) => putAway(row => rowThreadId(row) === threadId),

    /** Nor does one about a chat of a project that has left the list. */
    forgetProject: (projectId: string) => putAway(({ action }) => action?.projectId === projectId),

    /** Checks the last reported events at intervals, without loading any. */
    startSoonSweep(everyMs = SOON_SWEEP_MS): void {
      clearInterval(sweep)
      sweep = setInterval(scanCalendar, everyMs).unref()
    },

    async noteMissionRunExit({ missionId, code, signal, failure }: MissionRunExit) {
      // The person has stopped the mission.
      if (signal === 'SIGTERM') return null
      const id = missionId.slice(0, 120) || 'mission'
      return tellOfMission(
        signal || code !== 0 || failure
          ? {
              title: `Mission ${id} failed`,
              body: failure || `Exited ${signal || `code ${code ?? '?'}`}.`,
              dedupeKey: `mission:${id}:failed`,
            }
          : {
              kind: 'mission_done',
              title: `Mission ${id} finished`,
              dedupeKey: `mission:${id}:done`,
              priority: 'digest',
            },
      )
    },

    async noteMemberTickReceipt({ slug, receipt }: { slug: string; receipt: unknown }) {
      const tick = recordOf(receipt)
      // A tick that the person has stopped hasn't failed.
      if (tick.ok !== false || tick.status === 'stopped') return null
      const member = slug.slice(0, 80) || 'member'
      const fingerprint = String(
        tick.receipt_path || tick.receiptPath || tick.finished_at || tick.finishedAt || `${member}:${now()}`,
      )
      if (!isNewTick(fingerprint)) return null
      return tellOfMission({
        title: `${member} loop tick failed`,
        dedupeKey: `mission:${member}:${fingerprint}:failed`,
      })
    },
  }
}

/** Returns a function that is true once per key, while the key is among the newest. */
function firstSight(): (key: string) => boolean {
  const seen = new Set<string>()
  return key => {
    if (seen.has(key)) return false
    const [oldest] = seen.add(key)
    if (seen.size > SEEN_CAP) seen.delete(oldest!)
    return true
  }
}

const clip = (text: string, limit = 60): string => oneLine(text, limit)
