import type { Message } from '../../../../types'

/** "14:32" today, "12 Mar, 14:32" before; empty where the message doesn't know. */
export function messageTimeLabel({ createdAt }: Pick<Message, 'createdAt'>, now = Date.now()): string {
  const time = new Date(createdAt)
  if (!createdAt || Number.isNaN(time.getTime())) return ''
  return time.toDateString() === new Date(now).toDateString() ? clock().format(time) : dated().format(time)
}

const CLOCK = { hour: '2-digit', minute: '2-digit' } as const
const clock = formatOf(CLOCK)
const dated = formatOf({ ...CLOCK, day: 'numeric', month: 'short' })

/** Made when it is first needed, and only once: the browser takes its time for that. */
function formatOf(options: Intl.DateTimeFormatOptions): () => Intl.DateTimeFormat {
  let format: Intl.DateTimeFormat | undefined
  return () => {
    format ??= new Intl.DateTimeFormat(undefined, options)
    return format
  }
}
