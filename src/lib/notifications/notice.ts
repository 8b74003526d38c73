import type { NotificationCenterRow } from '../../types'
import { DAY_MS } from '../base/durations'
import type { Fields } from '../base/json/fields'

export const DEFAULT_TTL_MS = 7 * DAY_MS

/** A row of the notification center, as it is held and journaled. */
export interface Notice extends NotificationCenterRow {
  kind: string
  /** The one row of its source that takes up what exceeds the budget. */
  digest: boolean
  dedupeKey: string
  /** The title without its count. */
  baseTitle: string
  /** When it was last told. Its lifetime counts from `ts`, which stays. */
  acceptedAt: number
  /** Negative for a row that never expires. */
  ttlMs: number
  read: boolean
  meta?: Fields | null
  mergedTitles?: string[]
}

/** What somebody wants the person to know. */
export interface NoticeInput
  extends Partial<
    Pick<Notice, 'source' | 'body' | 'kind' | 'dedupeKey' | 'action' | 'ttlMs' | 'ts' | 'meta'>
  > {
  title: string
  /** Everything but `digest` is a banner. */
  priority?: string
}

export const isExpired = ({ ts, ttlMs }: Notice, now: number): boolean => ttlMs >= 0 && now - ts > ttlMs

/** Empty for a row that belongs to no chat. */
export const rowThreadId = ({ action }: NotificationCenterRow): string => action?.threadId ?? ''

/** What windows get to see of a row. */
export function shownRow(notice: Notice): NotificationCenterRow {
  const { id, source, title, body, ts, count, priority, action } = notice
  return { id, source, title, body, ts, count, priority, action }
}
