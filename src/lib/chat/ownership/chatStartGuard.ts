/**
 * Stands in front of every engine lane: a turn begins only in a chat that its window may change, and only when no
 * other turn of that chat runs. What it lets through lives on by itself and gives its chat back when it ends.
 */
import type { ChatEventEnvelope } from '../../../types'
import { ignoreFailure } from '../../base/async/outcomes'
import { firstText, recordOf, textOf } from '../../base/json/fields'
import type { Page, PageMessage } from '../../security/pages'
import type { WindowChatOwnership } from './windowChatOwnership'

/** Each is the channel of one engine lane's start message, without its prefix. */
export const CHAT_START_CHANNELS = [
  'chat-start',
  'business-chat-start',
  'nuvro2-chat-start',
  'local-chat-start',
  'codex-chat-start',
  'acp-chat-start',
  'qv-chat-start',
  'cursor-chat-start',
  'devin-chat-start',
  'grok-chat-start',
  'muse-chat-start',
  'home-chat-start',
] as const

/** How long a lane that is still preparing its turn can go on unnoticed after its window has gone. */
const ABORT_AGAIN_MS = 50

interface StartPage extends Page {
  once(event: 'destroyed', listener: () => void): unknown
  removeListener(event: 'destroyed', listener: () => void): unknown
}

interface StartMessage extends PageMessage {
  readonly sender: StartPage
}

type StartListener = (message: StartMessage, ...values: unknown[]) => unknown

/** The one-way messages of the pages. */
export interface StartMessages {
  on(channel: string, listener: StartListener): unknown
  rawListeners(channel: string): unknown[]
  removeListener(channel: string, listener: StartListener): unknown
}

export interface ChatStartGuardNeeds {
  ipcMain: StartMessages
  ownership: Pick<WindowChatOwnership, 'claim' | 'finish'>
  isTrustedSender: (message: PageMessage) => boolean
  sendChatEventDirect: (page: Page, event: ChatEventEnvelope) => unknown
  /** Stops a turn whose window has gone. It may not have begun yet, or have ended. */
  abort: (requestId: string) => unknown
}

/** Comes after the last lane has registered and before the first window opens. */
export function protectWindowChatHandlers(needs: ChatStartGuardNeeds): void {
  for (const name of CHAT_START_CHANNELS) {
    const channel = `tarquen:${name}`
    const [lane, ...others] = needs.ipcMain.rawListeners(channel) as StartListener[]
    if (!lane || others.length > 0) throw new Error(`Expected one chat handler for ${channel}.`)
    needs.ipcMain.removeListener(channel, lane)
    registerWindowChatStart(channel, lane, needs)
  }
}

export function registerWindowChatStart(
  channel: string,
  lane: StartListener,
  { ipcMain, ownership, isTrustedSender, sendChatEventDirect, abort }: ChatStartGuardNeeds,
): void {
  ipcMain.on(channel, async (message, ...values) => {
    if (!isTrustedSender(message)) return
    const page = message.sender
    const { requestId, threadId } = addressOf(values[0])
    const tell = (error: string) =>
      ignoreFailure(() => sendChatEventDirect(page, { requestId, threadId, type: 'error', error }))

    try {
      ownership.claim(page.id, requestId, threadId)
    } catch (refusal) {
      return tell((refusal as Error).message)
    }
    const stopWatching = abortOnceGone(page, () => ignoreFailure(() => abort(requestId)))
    try {
      await lane(message, ...values)
    } catch (error) {
      ownership.finish(requestId)
      tell((error instanceof Error && error.message) || 'The reply could not start.')
    } finally {
      stopWatching()
    }
  })
}

/** A turn without a chat has one of its own. */
function addressOf(payload: unknown): { requestId: string; threadId: string } {
  const start = recordOf(payload)
  const requestId = textOf(start.requestId)
  return { requestId, threadId: firstText(start, ['threadId', 'conversationId']) || `request:${requestId}` }
}

/**
 * A lane may start its engine only after the first abort (it looks for models or checks the sign-in before), so
 * the abort is repeated until the lane has settled and the returned function is called.
 */
function abortOnceGone(page: StartPage, abort: () => unknown): () => void {
  let again: NodeJS.Timeout | undefined
  const gone = () => {
    again = setInterval(abort, ABORT_AGAIN_MS).unref()
    abort()
  }
  page.once('destroyed', gone)
  return () => {
    page.removeListener('destroyed', gone)
    if (!again) return
    clearInterval(again)
    abort()
  }
}
