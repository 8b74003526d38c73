import type { MainBridge } from '../../../bridge/main'
import type { ShownChats } from '../../lib/chat/ownership/shownChats'
import type { WindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import type { PageMessage, PageWindow } from '../../lib/security/pages'
import { createWindowIdOf } from '../../lib/security/trustedSender'

export interface ChatWindowsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  ownership: WindowChatOwnership
  shownChats: Pick<ShownChats, 'show' | 'leave' | 'has'>
  /** The open windows that show the application's page. */
  mainAppWindows: () => readonly PageWindow[]
}

/** Tells a window whether it may change a chat. `tellWindows` tells all windows after a change. */
export function chatWindowsFeature({
  bridge,
  isTrustedSender,
  ownership,
  shownChats,
  mainAppWindows,
}: ChatWindowsNeeds): { tellWindows: (threadId: string) => void } {
  const windowIdOf = createWindowIdOf(isTrustedSender)

  bridge.handle('getChatWindowState', ({ threadId, requestId, resume, pane }, message) => {
    const windowId = windowIdOf(message)
    if (resume && threadId) {
      ownership.resume(windowId, threadId)
      shownChats.show(windowId, threadId, pane)
    }
    return ownership.state(windowId, threadId, requestId)
  })

  bridge.handle('releaseChatWindow', ({ threadId, pane }, message) => {
    const windowId = windowIdOf(message)
    shownChats.leave(windowId, threadId, pane)
    return !shownChats.has(windowId, threadId) && ownership.release(windowId, threadId)
  })

  return {
    tellWindows(threadId) {
      for (const { webContents: page } of mainAppWindows()) {
        try {
          bridge.push(page, 'onChatWindowState', ownership.state(page.id, threadId))
        } catch {
          // That window is closing; the others must still hear of it.
        }
      }
    },
  }
}
