import { perWindow } from '../frame/workbench/perWindow'

/** Ends the replies in these tasks' chats in every window: only the window that began a reply can end it. */
export const stopTaskChatsOf = perWindow(({ chats }) => {
  const otherWindows = new BroadcastChannel('tarquen:stop-task-chats')
  function stopHere(threadIds: string[]): void {
    for (const threadId of threadIds) chats.stopThread(threadId)
  }
  otherWindows.onmessage = ({ data }) => stopHere(data)
  return (threadIds: string[]): void => {
    stopHere(threadIds)
    otherWindows.postMessage(threadIds)
  }
})
