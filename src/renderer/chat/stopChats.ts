import { perWindow } from '../frame/workbench/perWindow'

/**
 * Ends the replies in these chats in every window: only the window that began a reply can end it. Messages that wait
 * there are left for the person to send, as they would begin the work again.
 */
export const stopChatsOf = perWindow(({ chats }) => {
  const otherWindows = new BroadcastChannel('tarquen:stop-chats')
  function stopHere(threadIds: string[]): void {
    for (const threadId of threadIds) {
      chats.holdQueued(threadId)
      chats.stopThread(threadId)
    }
  }
  otherWindows.onmessage = ({ data }) => stopHere(data)
  return (threadIds: string[]): void => {
    stopHere(threadIds)
    otherWindows.postMessage(threadIds)
  }
})
