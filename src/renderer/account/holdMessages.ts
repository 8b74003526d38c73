import type { Workbench } from '../frame'

/** After a change of the sign-in: whatever hasn't reached an engine yet would go out in the next person's name. */
export function holdMessages(chats: Workbench['chats']): void {
  chats.holdQueued()
  const { runningThreads, requestIdByThread } = chats.state.getState()
  for (const threadId of runningThreads) if (!requestIdByThread[threadId]) chats.stopThread(threadId)
}
