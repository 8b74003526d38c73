/**
 * Which window may change a chat. The main process decides; this side says which chats the window shows, follows the
 * reply that another window receives, and reads a chat anew once another window has left it or saved it.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { ChatWindowState } from '../../../types'
import type { ChatState } from './chatState'
import type { ActiveTurnDrafts } from './drafts/activeTurnDraft'
import { withDraftMessages } from './drafts/finishMessages'
import type { Threads } from './threads'

export interface ChatWindowsNeeds {
  state: StoreApi<ChatState>
  bridge: Partial<Bridge> | undefined
  threads: Pick<Threads, 'readThread' | 'follow' | 'loadThreadIntoWindow' | 'projectOf'>
  drafts: Pick<ActiveTurnDrafts, 'changedElsewhere' | 'readActiveTurnDraft'>
  /** Storage events, which only other windows cause. */
  page: Pick<Window, 'addEventListener' | 'removeEventListener'> | undefined
}

export function createChatWindows({ state, bridge, threads, drafts, page }: ChatWindowsNeeds) {
  /** By pane: a window can show a second chat beside the first. */
  const shown = new Map<'split' | undefined, string>()

  function note(told: ChatWindowState): void {
    const before = state.getState().windowStateByThread[told.threadId]
    state.setState(({ windowStateByThread }) => ({
      windowStateByThread: { ...windowStateByThread, [told.threadId]: told },
    }))
    if (before?.editable === false && told.editable)
      readAgain(threads.projectOf(told.threadId), told.threadId)
  }

  function readAgain(projectId: string | undefined, threadId: string): void {
    const { messagesByThread, runningThreads } = state.getState()
    if (!projectId || !messagesByThread[threadId] || runningThreads.has(threadId)) return
    // What is on screen stays when the chat can't be read at this moment.
    threads.readThread(projectId, threadId).catch(() => {})
  }

  function readAlong(projectId: string, threadId: string): void {
    const { messagesByThread, windowStateByThread } = state.getState()
    const known = messagesByThread[threadId]
    if (!known || windowStateByThread[threadId]?.editable !== false) return
    const drafted = drafts.readActiveTurnDraft(projectId, threadId)?.messages ?? []
    // A new turn: its question may have left the draft for the disk already.
    if (withDraftMessages(known, drafted).length > known.length) readAgain(projectId, threadId)
    else threads.follow(threadId, messages => withDraftMessages(messages, drafted))
  }

  function onStorage(event: StorageEvent): void {
    const changed = drafts.changedElsewhere(event)
    if (changed?.isSaved) readAgain(changed.projectId, changed.threadId)
    else if (changed) readAlong(changed.projectId, changed.threadId)
  }

  const unsubscribe = bridge?.onChatWindowState?.(note)
  page?.addEventListener('storage', onStorage)

  return {
    /** The state of a chat, whether it is shown or not; nothing where nobody can tell. */
    ask: async (threadId: string): Promise<ChatWindowState | undefined> =>
      bridge?.getChatWindowState?.({ threadId }).catch(() => undefined),

    showThread(projectId: string, threadId: string, pane?: 'split'): () => void {
      shown.set(pane, threadId)
      bridge?.getChatWindowState?.({ threadId, resume: true, pane }).then(note, () => {})
      void threads.loadThreadIntoWindow(projectId, threadId)
      return () => {
        if (shown.get(pane) === threadId) shown.delete(pane)
        bridge?.releaseChatWindow?.({ threadId, pane }).catch(() => {})
      }
    },

    /** Gives back a chat that was only written to and isn't shown here. */
    leaveUnlessShown(threadId: string): void {
      if (![...shown.values()].includes(threadId)) bridge?.releaseChatWindow?.({ threadId }).catch(() => {})
    },

    close(): void {
      unsubscribe?.()
      page?.removeEventListener('storage', onStorage)
    },
  }
}

export type ChatWindows = ReturnType<typeof createChatWindows>
