import { MINUTE_MS } from '../../../lib/base/durations'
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

const weekday = new Intl.DateTimeFormat(undefined, { weekday: 'short' })
const monthAndDay = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' })
const dateAndTime = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

export function formatInboxAge(date: string, now = Date.now()): string {
  const sent = Date.parse(date)
  if (Number.isNaN(sent)) return ''
  const minutes = Math.round((now - sent) / MINUTE_MS)
  const hours = Math.round(minutes / 60)
  if (minutes < 1) return 'now'
  if (minutes < 60) return `${minutes}m`
  if (hours < 24) return `${hours}h`
  return (Math.round(hours / 24) < 7 ? weekday : monthAndDay).format(sent)
}

export const formatSentAt = (date: string): string =>
  Number.isNaN(Date.parse(date)) ? date : dateAndTime.format(Date.parse(date))

export const countOfMessages = (count: number) => pluralize(count, 'message')
