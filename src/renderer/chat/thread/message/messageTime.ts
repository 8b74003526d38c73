import type { Message } from '../../../../types'

/** "14:32" today, "12 Mar, 14:32" before; empty where the message doesn't know. */
export function messageTimeLabel({ createdAt }: Message, now = Date.now()): string {
  const time = new Date(createdAt)
  if (!createdAt || Number.isNaN(time.getTime())) return ''
  const isToday = time.toDateString() === new Date(now).toDateString()
  return time.toLocaleString(undefined, {
    hour: '2-digit',
    minute: '2-digit',
    ...(!isToday && { day: 'numeric', month: 'short' }),
  })
}
