import type { StoreApi } from 'zustand/vanilla'
import type { ChatState } from './chatState'

/**
 * Settles once nothing runs in the chat or is about to. A message that the person takes back never gets an answer, nor
 * does one that is left over, until they send it.
 */
export async function untilIdle(state: StoreApi<ChatState>, threadId: string): Promise<void> {
  const isIdle = ({ runningThreads, queuedByThread }: ChatState) =>
    !runningThreads.has(threadId) && !queuedByThread[threadId]?.some(({ isLeftOver }) => !isLeftOver)
  while (!isIdle(state.getState()))
    await new Promise<void>(resolve => {
      const unsubscribe = state.subscribe(() => {
        unsubscribe()
        resolve()
      })
    })
}
