import type { Message } from '../../../types'

/** What the person said next. Empty as long as they haven't. */
export function replyTo(messages: readonly Message[], index: number): string {
  for (let next = index + 1; next < messages.length; next++) {
    const { role, text, attachments = [] } = messages[next]!
    if (role === 'user') return text?.trim() || attachments[0]?.name || '…'
  }
  return ''
}
