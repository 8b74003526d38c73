/** Chats whose id follows from what they belong to, so each exists only once: it is found again, or begun anew. */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { without } from '../../../lib/base/records'
import type { Message } from '../../../types'
import { type ChatState, type QueuedFollowUp, withEngine } from './chatState'
import type { Chats } from './chats'
import type { ChatWindows } from './chatWindows'
import type { Threads } from './threads'

export interface FixedThreadsNeeds extends Pick<Chats, 'stopThread' | 'cancelQueued'> {
  state: StoreApi<ChatState>
  bridge: Pick<Bridge, 'keepDeskChat' | 'restoreDeskChat'>
  threads: Threads
  windows: Pick<ChatWindows, 'leaveUnlessShown'>
  moveGivenName: (projectId: string, threadId: string, newId: string) => void
}

export function createFixedThreads(
  needs: FixedThreadsNeeds,
): Pick<Chats, 'ensureThread' | 'startOver' | 'takeBack'> {
  const { state, bridge, threads, windows, moveGivenName, stopThread, cancelQueued } = needs

  const ensureThread: Chats['ensureThread'] = async (
    projectId,
    id,
    { title, context, engine },
    isWanted = () => true,
  ) => {
    const isThere = await threads.loadThreadIntoWindow(projectId, id)
    // What can't be read must not be written over.
    if (!isWanted() || state.getState().loadFailures[id] === 'failed') return undefined
    const isMade = !isThere && !state.getState().messagesByThread[id]
    if (isMade) {
      threads.newThread(projectId, { id, context })
      threads.noteSummary(projectId, { id, title })
    }
    state.setState(known => ({
      contextByThread: { ...known.contextByThread, [id]: { ...context, ...known.contextByThread[id] } },
      ...(engine && withEngine(known, id, engine)),
      // Another engine knows nothing of the session.
      ...(engine &&
        engine.backend !== known.backendByThread[id] && {
          sessionByThread: without(known.sessionByThread, id),
        }),
    }))
    return isMade ? 'made' : 'found'
  }

  const startOver: Chats['startOver'] = async (projectId, id, desk) => {
    if (!(await ensureThread(projectId, id, { ...desk, engine: undefined }))) return false
    const waiting = state.getState().queuedByThread[id]?.map(asAsked) ?? []
    const kept = await bridge
      .keepDeskChat(projectId, id, [...threads.currentMessages(id), ...waiting])
      .catch(() => undefined)
    if (!kept) return false
    if (kept.keptId) {
      const { keptId, title } = kept
      const nuvroContext = { keptFromDesk: id }
      threads.noteSummary(projectId, { id: keptId, title, archivedAt: Date.now(), nuvroContext })
      moveGivenName(projectId, id, keptId)
    }
    cancelQueued(id)
    await endTurn(id)
    state.setState(known => {
      // The archive went with the old conversation.
      const { compactedArchiveId: _, ...context } = known.contextByThread[id] ?? {}
      return {
        messagesByThread: { ...known.messagesByThread, [id]: [] },
        sessionByThread: without(known.sessionByThread, id),
        contextByThread: { ...known.contextByThread, [id]: context },
        ...withEngine(known, id, desk.engine ?? {}),
      }
    })
    threads.noteSummary(projectId, { id, title: desk.title, archivedAt: null })
    // A save that fails tells of it itself.
    await threads.persistThread(projectId, id, { title: desk.title }).catch(() => {})
    return true
  }

  const takeBack: Chats['takeBack'] = async (projectId, id, keptId) => {
    const { runningThreads, saveFailures } = state.getState()
    // The next save would write over what has come back.
    if (runningThreads.has(id) || id in saveFailures)
      throw new Error('Wait until the last reply there has finished and is saved.')
    await bridge.restoreDeskChat(projectId, id, keptId)
    moveGivenName(projectId, keptId, id)
    await threads.readThread(projectId, id)
    windows.leaveUnlessShown(id)
  }

  /** Its last words must not land in the new conversation, and no goal goes on behind that. */
  const endTurn = (threadId: string) =>
    new Promise<void>(resolve => {
      stopThread(threadId, 'new_chat')
      if (!state.getState().runningThreads.has(threadId)) return resolve()
      const unsubscribe = state.subscribe(({ runningThreads }) => {
        if (runningThreads.has(threadId)) return
        unsubscribe()
        resolve()
      })
    })

  return { ensureThread, startOver, takeBack }
}

/** A waiting message as a sent one, for the kept conversation. */
const asAsked = ({ id, text, attachments, options }: QueuedFollowUp): Message => ({
  id,
  role: 'user',
  text: options.displayText ?? text,
  createdAt: Date.now(),
  ...(attachments.length > 0 && { attachments }),
})
