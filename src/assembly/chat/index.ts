/** Chat turns: which window may change a chat, and the road between the windows and the engine lanes. */
import { ipcMain } from '../../../shell'
import { chatWindowsFeature } from '../../features/chat/chatWindows'
import { type EngineRouter, engineRouterFeature } from '../../features/chat/router'
import { type Chat, createChat } from '../../lib/chat/chat'
import { protectWindowChatHandlers } from '../../lib/chat/ownership/chatStartGuard'
import { createShownChats, type ShownChats } from '../../lib/chat/ownership/shownChats'
import {
  createWindowChatOwnership,
  type WindowChatOwnership,
} from '../../lib/chat/ownership/windowChatOwnership'
import type { EarlyAreas } from '..'

export interface ChatArea extends EngineRouter {
  turns: Chat
  ownership: WindowChatOwnership
  shownChats: ShownChats
  /** To be called once every chat start has a listener, be it one that waits for a late area. */
  guardChatStarts(): void
}

export function assembleChat({ application, launch, security, windows }: EarlyAreas): ChatArea {
  const { requests } = application
  const { bridge, isTrustedSender } = security

  const ownership = createWindowChatOwnership({ changed: threadId => chatWindows.tellWindows(threadId) })
  const shownChats = createShownChats()
  const chatWindows = chatWindowsFeature({
    bridge,
    isTrustedSender,
    ownership,
    shownChats,
    mainAppWindows: windows.mainAppWindows,
  })
  const turns = createChat({
    push: (page, event) => bridge.push(page, 'onChatEvent', event),
    ownership,
    logTelemetry: launch.telemetry.logTelemetry,
    pruneActiveTracking: requests.pruneActiveTracking,
  })
  const router = engineRouterFeature({ bridge, env: launch.env, chat: turns, ownership, requests })
  windows.accompany({
    closed(pageId) {
      router.endTurnsOf(pageId)
      shownChats.close(pageId)
      ownership.close(pageId)
    },
  })

  return {
    ...router,
    turns,
    ownership,
    shownChats,
    guardChatStarts: () =>
      protectWindowChatHandlers({
        ipcMain,
        ownership,
        isTrustedSender,
        sendChatEventDirect: turns.sendChatEventDirect,
        abort: router.abortChatRequest,
      }),
  }
}
