import { recordOf, textOf } from '../../../../lib/base/json/fields'
import { localDateFormat, localFormat } from '../../../../lib/base/text/localFormat'
import type { Message } from '../../../../types'

const CLOCK = { hour: '2-digit', minute: '2-digit' } as const
const clock = localFormat(CLOCK)
const dated = localDateFormat({ ...CLOCK, day: 'numeric', month: 'short' })

/** "14:32" today, "12 Mar, 14:32" before; empty where the message doesn't know. */
export function messageTimeLabel(message: Partial<Message>, now = Date.now()): string {
  const ms = messageTimeMs(message)
  if (!ms) return ''
  const time = new Date(ms)
  return time.toDateString() === new Date(now).toDateString() ? clock(time) : dated(time, now)
}

/** Messages come from many writers, which name the time differently and count it in seconds too. */
export function messageTimeMs(message: Partial<Message>): number | undefined {
  const { createdAt, created_at, timestamp, at } = recordOf(message)
  return [
    createdAt,
    created_at,
    timestamp,
    at,
    message.receipt?.created_at,
    message.visualSummary?.generatedAt,
  ]
    .map(value => (typeof value === 'number' ? value * (value < 1e12 ? 1000 : 1) : Date.parse(textOf(value))))
    .find(ms => new Date(ms).getTime() > 0)
}
