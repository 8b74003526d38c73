import type { MainBridge } from '../../../bridge/main'
import type { RequestRegistry } from '../../lib/application/requests/requestRegistry'
import { type AbortChatRequest, createAbortChatRequest } from '../../lib/chat/abortChatRequest'
import type { Chat } from '../../lib/chat/chat'
import type { WindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import type { Engines } from '../../lib/engines/engines'
import { claudeFeature } from './claude'
import { codexRequestsFeature } from './codexRequests'
import { engineReadinessFeature } from './readiness'
import { engineRouterFeature } from './router'

export interface EnginesFeatureNeeds {
  bridge: MainBridge
  env: NodeJS.ProcessEnv
  chat: Chat
  engines: Engines
  ownership: WindowChatOwnership
  requests: RequestRegistry
}

/** The coding engines as windows meet them. */
export function enginesFeature(needs: EnginesFeatureNeeds): {
  abortChatRequest: AbortChatRequest
  /** A window has closed; comes before its chats are given away. */
  endTurnsOf: (pageId: number) => void
} {
  const { chat, engines, ownership, requests } = needs
  const abortChatRequest = createAbortChatRequest({ requests, turns: chat, lanes: engines.lanes })
  engineRouterFeature({ ...needs, ...engines, ...chat, abortChatRequest })
  claudeFeature({ ...needs, ...engines })
  codexRequestsFeature({ ...needs, ...engines })
  engineReadinessFeature(needs)

  return {
    abortChatRequest,
    endTurnsOf(pageId) {
      chat.dropText(pageId)
      for (const requestId of ownership.requestsFor(pageId)) abortChatRequest(requestId, 'window_closed')
    },
  }
}
