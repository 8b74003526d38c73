/** The road of chat events to the windows. */
import type { ChatEventEnvelope } from '../../types'
import type { ChatEventMeta } from '../application/requests/chatBroadcast'
import type { createSendFailures } from '../application/requests/sendFailures'
import { messageOf } from '../base/errors'
import type { Page } from '../security/pages'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { createChatTextBatcher } from './chatTextBatcher'
import type { WindowChatOwnership } from './ownership/windowChatOwnership'

export interface ChatTransportNeeds {
  /** Sends to one page, at once. A page that has gone gets nothing. */
  push: (page: Page, event: ChatEventEnvelope) => void
  ownership: Pick<WindowChatOwnership, 'canAbort' | 'finish'>
  sendFailures: Pick<ReturnType<typeof createSendFailures>, 'logSendFailure'>
  logTelemetry: LogTelemetry
  now?: () => number
}

export type ChatTransport = ReturnType<typeof createChatTransport>

export function createChatTransport({
  push,
  ownership,
  sendFailures,
  logTelemetry,
  now,
}: ChatTransportNeeds) {
  const batcher = createChatTextBatcher({
    send: push,
    now,
    onSendError: ({ requestId = null }, error) =>
      logTelemetry('renderer_send_failed', { requestId, backend: null, reason: messageOf(error) }),
  })

  /** Sends in order, text in batches. What closes a turn gives the chat back first. Never throws. */
  const sendChatEvent = (page: Page, event: ChatEventEnvelope, meta: ChatEventMeta = {}): boolean => {
    const requestId = meta.requestId ?? event.requestId
    const fail = (reason: string) => {
      sendFailures.logSendFailure({ requestId, backend: meta.backend, type: event.type }, reason)
      return false
    }
    try {
      const closesTurn = event.type === 'end' || event.type === 'error'
      if (closesTurn && requestId && ownership.canAbort(page.id, requestId)) ownership.finish(requestId)
      if (page.isDestroyed()) {
        batcher.drop(page.id)
        return fail('sender_destroyed')
      }
      if (!batcher.offer(page, event)) push(page, event)
      return true
    } catch (error) {
      return fail(messageOf(error))
    }
  }

  return {
    sendChatEvent,
    /** Sends at once, after the text that waits, and doesn't free the chat. */
    sendChatEventDirect: batcher.sendDirect,
    /** Before a quit: sends the text that waits. */
    flushText: batcher.flushAll,
    /** A window has closed: forgets the text that waits for its page. */
    dropText: batcher.drop,
  }
}
