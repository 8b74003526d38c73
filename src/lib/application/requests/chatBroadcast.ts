import type { ChatEventEnvelope } from '../../../types/chat'
import type { Page, PageWindow } from '../../security/pages'

export interface ChatEventMeta {
  requestId?: string
  /** The lane that sends it; told only when the sending fails. */
  backend?: string
}

/** Sends one event to one page; false when the page didn't get it. */
export type SendChatEvent = (page: Page, event: ChatEventEnvelope, meta: ChatEventMeta) => boolean

export interface ChatBroadcastNeeds {
  windows: () => readonly PageWindow[]
  sendChatEvent: SendChatEvent
}

/** For what the main process writes into a chat by itself: every window that shows the chat must hear of it. */
export function createChatBroadcast({ windows, sendChatEvent }: ChatBroadcastNeeds) {
  /** True when at least one window got the event. */
  return function broadcastChatEvent(event: ChatEventEnvelope, meta: ChatEventMeta = {}): boolean {
    const delivered = windows().map(window => sendChatEvent(window.webContents, event, meta))
    return delivered.includes(true)
  }
}
