/** Takes the windows' chat turns to the engine lanes: starts, stops, and words that are added on the way. */
import type { Answer, MainBridge, OneWayName, Payload } from '../../../bridge/main'
import type { RequestRegistry } from '../../lib/application/requests/requestRegistry'
import { sanitizeJsonText } from '../../lib/base/json/sanitizeJsonText'
import { type AbortChatRequest, createAbortChatRequest } from '../../lib/chat/abortChatRequest'
import type { Chat } from '../../lib/chat/chat'
import type { EngineLane } from '../../lib/chat/lane'
import type { WindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import { answerSelfTest, isReceiptActionSelfTest } from '../../lib/chat/receiptActionSelfTest'
import type { Page } from '../../lib/security/pages'

type StartTurn<Name extends OneWayName> = (start: Payload<Name>, page: Page) => unknown

/** A lane whose starts are those of the bridge. */
export interface RoutedLane extends EngineLane {
  readonly starts: { readonly [Name in OneWayName]?: StartTurn<Name> }
}

export interface EngineRouterNeeds {
  bridge: MainBridge
  env: NodeJS.ProcessEnv
  chat: Pick<Chat, 'sendChatEvent' | 'markTurnEnd' | 'dropText'>
  ownership: Pick<WindowChatOwnership, 'canAbort' | 'requestsFor'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'endActiveRequest'>
}

export interface EngineRouter {
  /** How an engine joins. */
  addLane(lane: RoutedLane): void
  abortChatRequest: AbortChatRequest
  /** A window has closed; comes before its chats are given away. */
  endTurnsOf(pageId: number): void
}

/** Lanes that the self-test of replies answers for, with the names that it calls them by. */
const SELF_TEST_NAMES: { [Name in OneWayName]?: string } = {
  startChat: 'Nuvro Cloud',
  startBusinessChat: 'Business Computer',
  startNuvro2Chat: 'Nuvro 2',
  startCursorChat: 'Nuvro Code Fast',
  startCodexChat: 'Local Codex',
  startLocalChat: 'Local Claude',
  startGrokChat: 'Grok',
}

export function engineRouterFeature({
  bridge,
  env,
  chat,
  ownership,
  requests,
}: EngineRouterNeeds): EngineRouter {
  const selfTestNames = isReceiptActionSelfTest(env) ? SELF_TEST_NAMES : {}
  const lanes: RoutedLane[] = []
  const abortChatRequest = createAbortChatRequest({ requests, turns: chat, lanes })

  function listenFor<Name extends OneWayName>(name: Name, starts: RoutedLane['starts']): void {
    const selfTestName = selfTestNames[name]
    bridge.listen(name, (start, { sender: page }) =>
      selfTestName
        ? answerSelfTest({ page, ...addressOf(start) }, selfTestName, chat.sendChatEvent)
        : starts[name]?.(start, page),
    )
  }

  bridge.listen('abortChat', ({ requestId, source }, { sender }) => {
    if (ownership.canAbort(sender.id, requestId)) abortChatRequest(requestId, source)
  })

  bridge.handle('steerChat', async (steer, { sender: page }): Promise<Answer<'steerChat'>> => {
    const { requestId, threadId, text } = steer
    const words = sanitizeJsonText(text).trim()
    if (requestId && threadId && words) {
      for (const lane of lanes) {
        if (await lane.steer?.({ page, requestId, threadId }, words)) return { ok: true, mode: 'live' }
      }
    }
    return { ok: false, fallback: 'queue' }
  })

  return {
    abortChatRequest,
    addLane(lane) {
      lanes.push(lane)
      for (const name of Object.keys(lane.starts) as OneWayName[]) listenFor(name, lane.starts)
    },
    endTurnsOf(pageId) {
      chat.dropText(pageId)
      for (const requestId of ownership.requestsFor(pageId)) abortChatRequest(requestId, 'window_closed')
    },
  }
}

function addressOf(start: object) {
  const { requestId, threadId, conversationId } = start as Record<string, string | undefined>
  return {
    requestId: requestId || `receipt_smoke_${Date.now()}`,
    threadId: threadId || conversationId || 'default',
  }
}
