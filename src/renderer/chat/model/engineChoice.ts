import type { StoreApi } from 'zustand/vanilla'
import { type ChatState, type EngineChoice, withEngine } from './chatState'
import type { Chats } from './chats'
import type { ChatWindows } from './chatWindows'
import type { Threads } from './threads'

export interface EngineChoiceNeeds {
  state: StoreApi<ChatState>
  threads: Pick<Threads, 'loadThreadIntoWindow' | 'newThread' | 'noteSummary' | 'saveOnce'>
  windows: Pick<ChatWindows, 'leaveUnlessShown'>
}

export function createEngineChoiceSave({
  state,
  threads,
  windows,
}: EngineChoiceNeeds): Chats['saveEngineChoice'] {
  return async (projectId, threadId, choice, context) => {
    // A save holds the whole chat: what can't be read must not be written over.
    if (!(await threads.loadThreadIntoWindow(projectId, threadId))) {
      if (!context || state.getState().loadFailures[threadId] === 'failed') return false
      threads.newThread(projectId, { id: threadId, context })
    }
    if (state.getState().runningThreads.has(threadId)) return false

    // Another engine knows nothing of the session.
    const dropsSession = () =>
      Boolean(choice.backend) && choice.backend !== state.getState().backendByThread[threadId]
    const changes = { ...choice, ...(dropsSession() && { sessionId: null }) }
    const saved = await threads.saveOnce(projectId, threadId, changes).catch(() => undefined)
    // A turn that has begun meanwhile keeps the chat.
    if (!state.getState().runningThreads.has(threadId)) windows.leaveUnlessShown(threadId)
    const fields = Object.keys(choice) as (keyof EngineChoice)[]
    if (!fields.every(field => saved?.[field] === choice[field])) return false

    state.setState(known => ({
      ...(dropsSession() && { sessionByThread: { ...known.sessionByThread, [threadId]: null } }),
      ...withEngine(known, threadId, choice),
    }))
    threads.noteSummary(projectId, { id: threadId, ...choice })
    return true
  }
}
