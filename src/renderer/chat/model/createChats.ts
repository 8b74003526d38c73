/** Puts the chats of a window together from their parts. The page's start calls it once. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { Message, Project } from '../../../types'
import { type ChatState, type EngineDefaults, emptyChatState, type StreamingReplies } from './chatState'
import type { Chats } from './chats'
import { createChatWindows } from './chatWindows'
import { createActiveTurnDrafts } from './drafts/activeTurnDraft'
import { createRecovery } from './drafts/recovery'
import { createEngineChoiceSave } from './engineChoice'
import { createFixedThreads } from './fixedThreads'
import { type ChatHooks, joinHooks } from './neighbours'
import { createPushedEvents } from './pushedEvents'
import { createReceiptActions } from './receiptActions'
import { createSending } from './sending'
import { createThreads } from './threads'
import { createChatStreams } from './turns/chatStreams'
import { createFollowUps } from './turns/followUps'
import { createReplyFrames } from './turns/replyFrames'
import { newMessageId } from './turns/turn'
import { createTurnDrafts } from './turns/turnDrafts'
import { createTurns } from './turns/turns'
import { createVisualSummaries, withoutAbandonedSummaries } from './visualSummaries'

export interface ChatsNeeds {
  /** Missing in a page that isn't the application's own: then there is nothing to read, and sending says so. */
  bridge: Partial<Bridge> | undefined
  /** The frame shows this chat in its main pane. */
  showChat: (projectId: string, threadId: string) => void
  findProject: (projectId: string) => Project | undefined
  engineDefaults: () => EngineDefaults
  /** The engine's settings as its model can have them: a speed that it lacks falls back. */
  fitToModel: (engine: EngineDefaults) => EngineDefaults
  /** Those of the other areas. Not called before the chats are made. */
  hooks: () => readonly ChatHooks[]
  page?: Window
  now?: () => number
}

export function createChats({
  bridge,
  showChat,
  findProject,
  engineDefaults,
  fitToModel,
  hooks,
  page = window,
  now = Date.now,
}: ChatsNeeds): Chats {
  const neighbours = joinHooks(hooks)
  const { finishStream } = neighbours
  const state = createStore<ChatState>(() => emptyChatState)
  const replies = createStore<StreamingReplies>(() => ({}))

  const drafts = createActiveTurnDrafts(storageOf(page), now)
  const threads = createThreads({
    state,
    replies,
    bridge,
    engineDefaults,
    finishLoaded: thread => recovery.finishLoaded(withoutAbandonedSummaries(thread)),
    leave: threadId => windows.leaveUnlessShown(threadId),
    onSaveSettled(projectId, threadId) {
      if (!state.getState().runningThreads.has(threadId)) drafts.clearActiveTurnDraft(projectId, threadId)
    },
    now,
  })
  const windows = createChatWindows({ state, bridge, threads, drafts, page })
  const recovery = createRecovery({ state, bridge, drafts, threads, windows, finishStream, now })
  const turnDrafts = createTurnDrafts({
    drafts,
    threads,
    findProject,
    sessionOf: threadId => state.getState().sessionByThread[threadId],
    queueOf: threadId => state.getState().queuedByThread[threadId] ?? [],
    now,
  })
  const turns = createTurns({
    state,
    frames: createReplyFrames(replies, show => page.requestAnimationFrame(show)),
    bridge,
    streams: createChatStreams(bridge),
    threads,
    drafts,
    turnDrafts,
    neighbours,
    fitToModel,
    engineDefaults,
    findProject,
    onEnd: threadId => followUps.flush(threadId),
    now,
  })
  const followUps = createFollowUps({
    state,
    bridge,
    threads,
    addUserMessage(threadId, content) {
      const message: Message = { id: newMessageId(), role: 'user', ...content, createdAt: now() }
      state.setState(({ messagesByThread }) => ({
        messagesByThread: {
          ...messagesByThread,
          [threadId]: [...(messagesByThread[threadId] ?? []), message],
        },
      }))
    },
    sendNext: (threadId, projectId, { text, attachments, options }) =>
      send(text, attachments, projectId, threadId, { ...options, isUnattended: true }),
    onResult: turns.onResult,
  })

  const unsubscribe = bridge?.onChatEvent?.(createPushedEvents({ state, threads, neighbours, now }))
  page.addEventListener('pagehide', turnDrafts.writeAll)
  recovery.lookSoon()

  const newThread: Chats['newThread'] = (projectId, context, messages = [], { openInSplit, engine } = {}) => {
    const threadId = threads.newThread(projectId, { context, messages, engine })
    if (!openInSplit) showChat(projectId, threadId)
    const isWorthSaving = openInSplit || context || messages.length > 0
    const isUnsentMembers = threadId.startsWith('t_member_') && messages.length === 0
    if (isWorthSaving && !isUnsentMembers) threads.persistThread(projectId, threadId).catch(() => {})
    return threadId
  }

  const { send, editMessages, runGoalCommand } = createSending({
    state,
    threads,
    windows,
    recovery,
    turns,
    newThread,
    queueFollowUp: followUps.queueFollowUp,
    takeMessage: neighbours.takeMessage,
    engineDefaults,
  })
  const { queueFollowUp, cancelQueued, steerQueuedFollowUps } = followUps
  return {
    state,
    replies,
    loadThreads: threads.loadThreads,
    selectThread(projectId, threadId) {
      showChat(projectId, threadId)
      return threads.loadThreadIntoWindow(projectId, threadId)
    },
    newChat: projectId => newThread(projectId),
    newThread,
    loadThreadIntoWindow: threads.loadThreadIntoWindow,
    readThread: threads.readThread,
    ...createFixedThreads({ state, bridge, threads, windows, stopThread: turns.stopThread, cancelQueued }),
    persistThread: threads.persistThread,
    saveEngineChoice: createEngineChoiceSave({ state, threads, windows }),
    forget: threads.forget,
    showThread: windows.showThread,
    send,
    editMessages,
    stopThread: turns.stopThread,
    queueFollowUp,
    cancelQueued,
    steerQueuedFollowUps,
    runGoalCommand,
    ...createReceiptActions({ threads, send, ofOthers: neighbours.receiptAction }),
    ...createVisualSummaries({ state, bridge, threads }),
    close() {
      unsubscribe?.()
      page.removeEventListener('pagehide', turnDrafts.writeAll)
      turnDrafts.close()
      threads.close()
      windows.close()
      recovery.close()
    },
  }
}

/** A page may be denied its storage. */
function storageOf(page: Window): Storage | undefined {
  try {
    return page.localStorage
  } catch {
    return undefined
  }
}
