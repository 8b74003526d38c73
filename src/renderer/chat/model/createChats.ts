/** Puts the chats of a window together from their parts. The page's start calls it once. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { Message, Project } from '../../../types'
import { type ChatState, type EngineDefaults, emptyChatState, type StreamingReplies } from './chatState'
import type { Chats } from './chats'
import { createChatWindows } from './chatWindows'
import { createDraftKeeping } from './drafts/draftKeeping'
import { takeOverEarlierDrafts } from './drafts/earlierDrafts'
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
import { createTurnDrafts } from './turns/turnDrafts'
import { createTurns } from './turns/turns'
import { createVisualSummaries, withoutAbandonedSummaries } from './visualSummaries'

export interface ChatsNeeds {
  bridge: Bridge
  /** The frame shows this chat in its main pane. */
  showChat: (projectId: string, threadId: string) => void
  findProject: (projectId: string) => Project | undefined
  /** The name that the person has given to a chat. */
  givenNameOf: (projectId: string, threadId: string) => string | undefined
  /** The conversation goes on, or is kept, under another id. */
  moveGivenName: (projectId: string, threadId: string, newId: string) => void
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
  givenNameOf,
  moveGivenName,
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

  const { keep: keepDraft, close: stopKeeping } = createDraftKeeping(state, bridge)
  const threads = createThreads({
    state,
    replies,
    bridge,
    engineDefaults,
    finishLoaded: thread => recovery.finishLoaded(withoutAbandonedSummaries(thread)),
    leave: threadId => windows.leaveUnlessShown(threadId),
    onSaveSettled(projectId, threadId) {
      if (!state.getState().runningThreads.has(threadId)) turnDrafts.saved(projectId, threadId)
    },
    now,
  })
  const windows = createChatWindows({ state, bridge, threads })
  const recovery = createRecovery({
    state,
    bridge,
    keepDraft,
    threads,
    windows,
    isOwn: threadId => turnDrafts.has(threadId),
    finishStream,
    now,
  })
  const turnDrafts = createTurnDrafts({
    keepDraft,
    threads,
    findProject,
    sessionOf: threadId => state.getState().sessionByThread[threadId],
    now,
  })
  const turns = createTurns({
    state,
    frames: createReplyFrames(replies, show => page.requestAnimationFrame(show)),
    bridge,
    windows,
    streams: createChatStreams(bridge),
    threads,
    turnDrafts,
    neighbours,
    fitToModel,
    engineDefaults,
    findProject,
    givenNameOf,
    onEnd: threadId => followUps.flush(threadId),
    now,
  })
  const followUps = createFollowUps({
    state,
    bridge,
    threads,
    keepDraft,
    addUserMessage(threadId, content) {
      const message: Message = { role: 'user', ...content, createdAt: now() }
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

  const subscriptions = [
    bridge.onChatEvent(createPushedEvents({ state, threads, neighbours, now })),
    // A window may have closed in the middle of a reply.
    bridge.onChatWindowState(({ ownerWindowId }) => ownerWindowId === null && recovery.lookSoon()),
    bridge.onChatDraft(change => {
      void windows.readAlong(change)
      followUps.follow(change)
    }),
  ]
  bridge.repeatCodexApprovals().catch(() => {})
  page.addEventListener('pagehide', turnDrafts.handOverAll)
  takeOverEarlierDrafts(storageOf(page), bridge.keepChatDraft)
  bridge.listChatDrafts().then(followUps.restore, () => {})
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
  const { queueFollowUp, cancelQueued, holdQueued, steerQueuedFollowUps, sendQueuedNow } = followUps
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
    ...createFixedThreads({
      state,
      bridge,
      threads,
      windows,
      moveGivenName,
      stopThread: turns.stopThread,
      cancelQueued,
    }),
    persistThread: threads.persistThread,
    saveEngineChoice: createEngineChoiceSave({ state, threads, windows }),
    forget: threads.forget,
    showThread: windows.showThread,
    send,
    editMessages,
    stopThread: turns.stopThread,
    queueFollowUp,
    cancelQueued,
    holdQueued,
    steerQueuedFollowUps,
    sendQueuedNow,
    keepDraft,
    runGoalCommand,
    ...createReceiptActions({ threads, send, ofOthers: neighbours.receiptAction }),
    ...createVisualSummaries({ state, bridge, threads }),
    close() {
      for (const unsubscribe of subscriptions) unsubscribe()
      page.removeEventListener('pagehide', turnDrafts.handOverAll)
      stopKeeping()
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
