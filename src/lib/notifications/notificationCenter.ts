/**
 * Every notice that the person should still find after a restart. Changes are queued, and written to the disk before
 * memory. Repeated notices become one row, and a source with too many gets a digest.
 */
import { createKeyedQueue } from '../base/async/keyedQueue'
import { HOUR_MS, MINUTE_MS } from '../base/durations'
import { numberOf } from '../base/json/fields'
import { pluralize } from '../base/text/pluralize'
import { DEFAULT_TTL_MS, isExpired, type Notice, type NoticeInput } from './notice'
import { createNoticeJournal } from './noticeJournal'
import type { Banners } from './systemBanners'

/** How long a notice can be repeated. Later, it is a new one. */
export const COALESCE_WINDOW_MS = 5 * MINUTE_MS
const BUDGET_PER_HOUR = 20
const DIGEST_KEY = '__digest__'
const DIGEST_TITLES = 5

export interface NotificationCenterNeeds {
  journalPath: string
  banners?: Banners
  /** Called with the unread rows, oldest first. */
  onUnreadChange?: (unread: Notice[]) => void
  now?: () => number
  /** The budget's clock, which can't be set. */
  monotonic?: () => number
}

export type EmitResult =
  | { ok: true; id: string; title: string; revised?: true; count?: number; digest?: true }
  | { ok: false; error: 'title_required' }

export type NotificationCenter = ReturnType<typeof createNotificationCenter>

export function createNotificationCenter(needs: NotificationCenterNeeds) {
  const { journalPath, banners, onUnreadChange, now = Date.now, monotonic = () => performance.now() } = needs
  const journal = createNoticeJournal(journalPath)
  const queue = createKeyedQueue()
  const inTurn = <Value>(job: () => Promise<Value>) => queue(journalPath, job)
  const rows = new Map<string, Notice>()
  const admissions = new Map<string, number[]>()
  let idCount = 0

  const list = () => [...rows.values()]
  const isLive = (row: Notice) => !isExpired(row, now())
  const unread = () =>
    list()
      .filter(row => !row.read && isLive(row))
      .sort((one, other) => one.ts - other.ts)

  const replayed = inTurn(async () => {
    // New notices work even if the old ones can't be read.
    const saved = await journal.replay().catch(() => [])
    for (const row of saved.filter(isLive)) rows.set(row.id, row)
    if (saved.length > 0) announce()
  })

  async function emitNow(input: NoticeInput): Promise<EmitResult> {
    const notice = { ...input, source: input.source || 'app', title: input.title.trim() }
    if (!notice.title) return { ok: false, error: 'title_required' }

    const earlier = findRevisable(notice)
    if (earlier) {
      const { id, title, count } = await commit({
        ...earlier,
        count: earlier.count + 1,
        acceptedAt: now(),
        body: notice.body || earlier.body,
        action: notice.action ?? earlier.action,
      })
      return { ok: true, id, revised: true, count, title }
    }
    const isAdmitted = notice.isReplacement || admit(notice.source)
    const { id, title } = await commit(isAdmitted ? newRow(notice) : mergeIntoDigest(notice))
    return { ok: true, id, title, ...(!isAdmitted && { digest: true }) }
  }

  const findRevisable = ({ source, dedupeKey }: Told) =>
    unread().find(
      row =>
        dedupeKey &&
        row.source === source &&
        row.dedupeKey === dedupeKey &&
        now() - row.acceptedAt <= COALESCE_WINDOW_MS,
    )

  function admit(source: string): boolean {
    const recent = (admissions.get(source) ?? []).filter(time => monotonic() - time <= HOUR_MS)
    if (recent.length >= BUDGET_PER_HOUR) return false
    admissions.set(source, [...recent, monotonic()])
    return true
  }

  function newRow({ source, title, kind, dedupeKey, body, action, priority, ts, ttlMs, meta }: Told): Notice {
    const acceptedAt = now()
    return {
      id: [acceptedAt.toString(36), Math.random().toString(36).slice(2, 8), idCount++].join('-'),
      kind: kind || 'notice',
      source,
      digest: false,
      dedupeKey: dedupeKey ?? '',
      baseTitle: title,
      title,
      body: body ?? '',
      ts: Math.min(numberOf(ts) ?? acceptedAt, acceptedAt),
      acceptedAt,
      action: action ?? null,
      priority: priority === 'digest' ? 'digest' : 'banner',
      ttlMs: numberOf(ttlMs) ?? DEFAULT_TTL_MS,
      count: 1,
      read: false,
      meta: meta ?? null,
    }
  }

  function mergeIntoDigest({ source, title, kind }: Told): Notice {
    const { meta: _meta, ...digest } = unread().find(row => row.digest && row.source === source) ?? {
      ...newRow({ source, title, kind: kind || 'digest', dedupeKey: DIGEST_KEY, priority: 'digest' }),
      digest: true,
      count: 0,
    }
    const count = digest.count + 1
    const mergedTitles = [...(digest.mergedTitles ?? []), title].slice(-DIGEST_TITLES)
    return {
      ...digest,
      count,
      mergedTitles,
      baseTitle: `${source}: ${pluralize(count, 'update')}`,
      body: mergedTitles.join(' · '),
      acceptedAt: now(),
    }
  }

  async function commit(draft: Notice): Promise<Notice> {
    const row = { ...draft, title: draft.count > 1 ? `${draft.baseTitle} ×${draft.count}` : draft.baseTitle }
    await journal.append({ t: 'row', row })
    rows.set(row.id, row)
    if (row.priority === 'banner') banners?.post(row)
    announce()
    // A journal that can't be rewritten is still valid.
    if (journal.isBloated(rows.size)) compact().catch(() => {})
    return row
  }

  async function markRows(picked: readonly Notice[]): Promise<void> {
    for (const row of picked) {
      await journal.append({ t: 'read', id: row.id })
      putAway(row)
    }
    if (picked.length > 0) announce()
  }

  function putAway(row: Notice): void {
    rows.set(row.id, { ...row, read: true })
    banners?.close(row.id)
  }

  function announce(): void {
    try {
      onUnreadChange?.(unread())
    } catch {
      // The change stays, even if a listener fails.
    }
  }

  const compact = () =>
    inTurn(async () => {
      const kept = list().filter(isLive)
      await journal.rewrite(kept)
      return { ok: true, rows: kept.length }
    })

  return {
    /** Settles when the rows of earlier runs were read. */
    ready: () => replayed,
    /** Fails if the journal can't be written, like all functions that mark rows. */
    emit: (input: NoticeInput) => inTurn(() => emitNow(input)),

    markRead: (id: string) =>
      inTurn(async () => {
        const picked = list().filter(row => row.id === id && !row.read)
        await markRows(picked)
        return { ok: true, changed: picked.length > 0 }
      }),

    /** `pick` runs after all queued changes, so it sees rows that were just added. It returns ids. */
    markReadWhere: (pick: (unread: Notice[]) => readonly string[]) =>
      inTurn(async () => {
        const ids = pick(unread())
        const picked = unread().filter(({ id }) => ids.includes(id))
        await markRows(picked)
        return { ok: true, cleared: picked.length }
      }),

    compact,
    /** Neither read nor expired, oldest first. */
    unread,
    unreadCount: () => unread().length,
    /** Every row of this run, including read and expired ones. */
    list,
  }
}

type Told = NoticeInput & { source: string }
