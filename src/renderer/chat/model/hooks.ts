/** How components read the chats. Each hook draws its component again only when the piece that it names has changed. */
import { createContext, useContext, useEffect } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Message } from '../../../types'
import { type ChatState, type EngineChoice, engineOf, type QueuedFollowUp } from './chatState'
import type { Chats } from './chats'

const ChatsContext = createContext<Chats | null>(null)
export const ChatsProvider = ChatsContext.Provider

/** The operations. They stay the same for the life of the window. */
export function useChats(): Chats {
  const chats = useContext(ChatsContext)
  if (!chats) throw new Error('There is no ChatsProvider around this component.')
  return chats
}

/** Any other piece of the state. The selector must answer the very same value as long as nothing has changed. */
export const useChatState = <Piece>(select: (state: ChatState) => Piece): Piece =>
  useStore(useChats().state, select)

/** The chat's messages; nothing until they are loaded. Text that streams in leaves this list as it is. */
export const useMessages = (threadId: string): readonly Message[] | undefined =>
  useChatState(state => state.messagesByThread[threadId])

/** A message of `useMessages` as it is now: for the row of a streaming reply this is a new one every frame. */
export const useLatestMessage = (threadId: string, message: Message): Message =>
  useStore(useChats().replies, replies => {
    const reply = message.pending ? replies[threadId] : undefined
    return reply && reply.id === message.id ? reply : message
  })

export const useIsRunning = (threadId: string): boolean =>
  useChatState(state => state.runningThreads.has(threadId))

/** The engine goes on by itself after its reply, towards the chat's goal. */
export const useIsPursuing = (threadId: string): boolean =>
  useChatState(
    state => !state.runningThreads.has(threadId) && Boolean(state.windowStateByThread[threadId]?.pursuit),
  )

/** When the running turn began. */
export const useRunStart = (threadId: string): number | undefined =>
  useChatState(state => state.runStarts[threadId])

export const useIsStopping = (threadId: string): boolean =>
  useChatState(state => state.stoppingThreads.has(threadId))

/** What waits behind the running turn, oldest first. */
export const useQueued = (threadId: string): readonly QueuedFollowUp[] =>
  useChatState(state => state.queuedByThread[threadId] ?? nothingQueued)
const nothingQueued: QueuedFollowUp[] = []

/** The engine and models that the chat has so far. */
export const useEngineChoice = (threadId: string): Partial<EngineChoice> =>
  useStore(
    useChats().state,
    useShallow(state => engineOf(state, threadId)),
  )

/** Another window has this chat: here it can only be read. */
export const useIsReadOnly = (threadId: string): boolean =>
  useChatState(state => state.windowStateByThread[threadId]?.editable === false)

/** For the pane that shows a chat: loads it, and tells the other windows that it is being worked on here. */
export function useShownThread(projectId: string, threadId: string, pane?: 'split'): void {
  const chats = useChats()
  useEffect(() => {
    if (projectId && threadId) return chats.showThread(projectId, threadId, pane)
  }, [chats, projectId, threadId, pane])
}

/** Lists the project's chats, unless that was done. Until then a chat is shown under a plain name. */
export function useListed(projectId = ''): void {
  const chats = useChats()
  const isListed = useChatState(state => !projectId || projectId in state.threadsByProject)
  useEffect(() => {
    if (!isListed) chats.loadThreads(projectId).catch(() => {})
  }, [chats, isListed, projectId])
}
