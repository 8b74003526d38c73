/** A picture that sums up the conversation at one reply. It is kept in that message, and saved with the chat. */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { Thread, VisualSummary } from '../../../types'
import { type ChatState, withMessages } from './chatState'
import type { Threads } from './threads'

const CONTEXT_MESSAGES = 4

export interface VisualSummariesNeeds {
  state: StoreApi<ChatState>
  bridge: Pick<Bridge, 'generateVisualSummary'>
  threads: Pick<Threads, 'currentMessages' | 'projectOf' | 'persistThread'>
}

export function createVisualSummaries({ state, bridge, threads }: VisualSummariesNeeds) {
  const show = (threadId: string, messageId: string, visualSummary: VisualSummary | undefined) =>
    state.setState(shown =>
      withMessages(shown, threadId, messages =>
        messages.map(message => (message.id === messageId ? { ...message, visualSummary } : message)),
      ),
    )

  function keep(threadId: string, messageId: string, visualSummary: VisualSummary | undefined): void {
    show(threadId, messageId, visualSummary)
    const projectId = threads.projectOf(threadId)
    // The chat itself shows a failed save.
    if (projectId) threads.persistThread(projectId, threadId).catch(() => {})
  }

  return {
    async requestVisualSummary(threadId: string, messageId: string): Promise<void> {
      const messages = threads.currentMessages(threadId)
      const index = messages.findIndex(({ id }) => id === messageId)
      if (index < 0) return
      const context = messages
        .slice(0, index)
        .slice(-CONTEXT_MESSAGES)
        .filter(({ staysOnDevice }) => !staysOnDevice)
        .map(({ role, text = '' }) => ({ role, text }))
      show(threadId, messageId, { status: 'generating' })
      const message = messages[index]!.text ?? ''
      const answer = await bridge.generateVisualSummary({ message, context }).catch(() => undefined)
      const { ok, ...summary } = answer ?? { ok: false }
      keep(threadId, messageId, { ...summary, status: ok ? 'done' : 'error' })
    },

    clearVisualSummary: (threadId: string, messageId: string) => keep(threadId, messageId, undefined),
  }
}

/** A picture that was being drawn when the chat was saved will never come, and could be neither hidden nor asked for. */
export const withoutAbandonedSummaries = (thread: Thread): Thread => ({
  ...thread,
  messages: thread.messages.map(message =>
    message.visualSummary?.status === 'generating' ? { ...message, visualSummary: undefined } : message,
  ),
})
