/**
 * Merges the words that an engine streams, so that a fast answer costs a page one message in 16 ms and not one for each
 * word. Everything else passes at once, after the text that came before it.
 */
import type { ChatEventEnvelope } from '../../types'
import type { Page } from '../security/pages'

type DataEvent = Extract<ChatEventEnvelope, { type: 'data' }>
interface TextPiece extends DataEvent {
  data: { type: 'text_delta'; content: string; index: number }
}

interface Waiting {
  page: Page
  first: TextPiece
  text: string
  timer: NodeJS.Timeout
}

export interface ChatTextBatcherNeeds {
  send: (page: Page, event: ChatEventEnvelope) => void
  /** Hears of merged text that couldn't be sent. */
  onSendError: (event: ChatEventEnvelope, error: unknown) => void
  batchMs?: number
  now?: () => number
}

export function createChatTextBatcher({
  send,
  onSendError,
  batchMs = 16,
  now = Date.now,
}: ChatTextBatcherNeeds) {
  /** Both maps are by page id. */
  const waiting = new Map<number, Waiting>()
  const textSentAt = new Map<number, number>()

  function take(pageId: number): Waiting | undefined {
    const text = waiting.get(pageId)
    clearTimeout(text?.timer)
    waiting.delete(pageId)
    return text
  }

  function flush(pageId: number): void {
    const merged = take(pageId)
    if (!merged) return
    textSentAt.set(pageId, now())
    const { page, first, text } = merged
    if (page.isDestroyed()) return
    try {
      send(page, { ...first, data: { ...first.data, content: text } })
    } catch (error) {
      onSendError(first, error)
    }
  }

  return {
    /** Takes a piece of text; false leaves the event to the caller, with nothing before it on the way. */
    offer(page: Page, event: ChatEventEnvelope): boolean {
      if (!isBatchableChatText(event)) {
        flush(page.id)
        return false
      }
      const before = waiting.get(page.id)
      if (before && canMerge(before, event)) {
        before.text += event.data.content
        return true
      }
      flush(page.id)
      if (now() - (textSentAt.get(page.id) ?? Number.NEGATIVE_INFINITY) >= batchMs) {
        textSentAt.set(page.id, now())
        send(page, event)
      } else {
        const timer = setTimeout(flush, batchMs, page.id).unref()
        waiting.set(page.id, { page, first: event, text: event.data.content, timer })
      }
      return true
    },

    /** Sends an event at once, after the text that waits for the same page. */
    sendDirect(page: Page, event: ChatEventEnvelope): void {
      flush(page.id)
      send(page, event)
    },

    flush,
    flushAll: () => [...waiting.keys()].forEach(flush),

    /** For a closed page. */
    drop(pageId: number): void {
      take(pageId)
      textSentAt.delete(pageId)
    },
  }
}

/** Only plain text may wait: an event that says anything more is passed on as it is. */
export function isBatchableChatText(event: ChatEventEnvelope): event is TextPiece {
  return (
    event.type === 'data' &&
    event.data.type === 'text_delta' &&
    typeof event.data.content === 'string' &&
    hasOnly(event, ['requestId', 'threadId', 'type', 'data']) &&
    hasOnly(event.data, ['type', 'content', 'index'])
  )
}

/**
 * Two pieces without a space between or in them stay apart: the page may put one between bare words, and couldn't
 * between merged ones.
 */
function canMerge({ first, text }: Waiting, next: TextPiece): boolean {
  return (
    first.requestId === next.requestId &&
    first.threadId === next.threadId &&
    first.data.index === next.data.index &&
    /\s/.test(text + next.data.content)
  )
}

const hasOnly = (record: object, fields: string[]) => Object.keys(record).every(key => fields.includes(key))
