import type { StoreApi } from 'zustand/vanilla'
import type { ChatState } from './chatState'

/** Settles once nothing runs or waits in the chat. A message that the person takes back never gets an answer. */
export async function untilIdle(state: StoreApi<ChatState>, threadId: string): Promise<void> {
  const isIdle = ({ runningThreads, queuedByThread }: ChatState) =>
    !runningThreads.has(threadId) && !queuedByThread[threadId]
  while (!isIdle(state.getState()))
    await new Promise<void>(resolve => {
      const unsubscribe = state.subscribe(() => {
        unsubscribe()
        resolve()
      })
    })
}
