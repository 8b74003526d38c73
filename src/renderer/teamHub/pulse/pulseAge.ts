import { MINUTE_MS } from '../../../lib/base/durations'
import { pluralize } from '../../../lib/base/text/pluralize'

export function formatPulseAge(time: string | number, now = Date.now()): string {
  const minutes = Math.floor((now - new Date(time).getTime()) / MINUTE_MS)
  if (minutes >= 1440) return `${pluralize(Math.floor(minutes / 1440), 'day')} ago`
  if (minutes >= 60) return `${Math.floor(minutes / 60)} hr ago`
  return minutes >= 1 ? `${minutes} min ago` : 'Just now'
}
