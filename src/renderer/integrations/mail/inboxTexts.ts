import { MINUTE_MS } from '../../../lib/base/durations'
import { calendarDaysBetween } from '../../../lib/base/text/localDay'
import { localDateFormat, localFormat } from '../../../lib/base/text/localFormat'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { InboxView } from '../../../types'

export const VIEW_LABELS: Record<InboxView, string> = {
  inbox: 'All',
  primary: 'Primary',
  unread: 'Unread',
  important: 'Important',
  starred: 'Starred',
  promotions: 'Promotions',
  updates: 'Updates',
  social: 'Social',
}

const weekday = localFormat({ weekday: 'short' })
const monthAndDay = localDateFormat({ month: 'short', day: 'numeric' })
const dateAndTime = localFormat({ dateStyle: 'medium', timeStyle: 'short' })

export function formatInboxAge(date: string, now = Date.now()): string {
  const sent = Date.parse(date)
  if (Number.isNaN(sent)) return ''
  const minutes = Math.round((now - sent) / MINUTE_MS)
  const hours = Math.round(minutes / 60)
  if (minutes < 1) return 'now'
  if (minutes < 60) return `${minutes}m`
  if (hours < 24) return `${hours}h`
  return calendarDaysBetween(sent, now) < 7 ? weekday(sent) : monthAndDay(sent, now)
}

export const formatSentAt = (date: string): string => dateAndTime(Date.parse(date)) || date

export const countOfMessages = (count: number) => pluralize(count, 'message')
