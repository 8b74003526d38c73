import { MINUTE_MS } from '../../../lib/base/durations'

export function formatPulseAge(time: string | number, now = Date.now()): string {
  const minutes = Math.floor((now - new Date(time).getTime()) / MINUTE_MS)
  if (minutes >= 1440) return `${Math.floor(minutes / 1440)} days ago`
  if (minutes >= 60) return `${Math.floor(minutes / 60)} hr ago`
  return minutes >= 1 ? `${minutes} min ago` : 'Just now'
}
