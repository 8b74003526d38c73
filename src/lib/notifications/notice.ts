import type { NotificationCenterRow } from '../../types'
import { DAY_MS } from '../base/durations'
import type { Fields } from '../base/json/fields'

export const DEFAULT_TTL_MS = 7 * DAY_MS

/** A row of the notification center, in memory and in its journal. */
export interface Notice extends NotificationCenterRow {
  kind: string
  /** The single row that collects a source's notices beyond the budget. */
  digest: boolean
  dedupeKey: string
  /** The title without its count. */
  baseTitle: string
  /** When the notice was last repeated. Its lifetime counts from `ts`, which doesn't change. */
  acceptedAt: number
  /** Negative for a row that never expires. */
  ttlMs: number
  read: boolean
  meta?: Fields | null
  mergedTitles?: string[]
}

/** A notification for the person, as other areas create it. */
export interface NoticeInput
  extends Partial<
    Pick<Notice, 'source' | 'body' | 'kind' | 'dedupeKey' | 'action' | 'ttlMs' | 'ts' | 'meta'>
  > {
  title: string
  /** Anything but `digest` means a banner. */
  priority?: string
  /** Another notice was marked as read for it. The hour's budget counts both as one. */
  isReplacement?: boolean
}

export const isExpired = ({ ts, ttlMs }: Notice, now: number): boolean => ttlMs >= 0 && now - ts > ttlMs

/** Empty for a row without a chat. */
export const rowThreadId = ({ action }: NotificationCenterRow): string => action?.threadId ?? ''

/** The part of a row that windows get. */
export function shownRow(notice: Notice): NotificationCenterRow {
  const { id, source, title, body, ts, count, priority, action } = notice
  return { id, source, title, body, ts, count, priority, action }
}
