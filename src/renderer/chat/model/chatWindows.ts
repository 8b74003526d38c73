/**
 * Which window may change a chat. The main process decides; this side says which chats the window shows, follows the
 * reply that another window receives, and reads a chat anew once another window has left it or saved it.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { chatOfDraft } from '../../../lib/threads/drafts/draftKey'
import type { ChatDraftChange, ChatWindowState, TurnDraft } from '../../../types'
import type { ChatState } from './chatState'
import { withDraftMessages } from './drafts/finishMessages'
import type { Threads } from './threads'

export interface ChatWindowsNeeds {
  state: StoreApi<ChatState>
  bridge: Pick<Bridge, 'onChatWindowState' | 'getChatWindowState' | 'releaseChatWindow'>
  threads: Pick<Threads, 'readThread' | 'follow' | 'loadThreadIntoWindow' | 'projectOf'>
}

export function createChatWindows({ state, bridge, threads }: ChatWindowsNeeds) {
  /** By pane: a window can show a second chat beside the first. */
  const shown = new Map<'split' | undefined, string>()

  function note(windowState: ChatWindowState): void {
    const before = state.getState().windowStateByThread[windowState.threadId]
    state.setState(({ windowStateByThread }) => ({
      windowStateByThread: { ...windowStateByThread, [windowState.threadId]: windowState },
    }))
    if (before?.editable === false && windowState.editable)
      readAgain(threads.projectOf(windowState.threadId), windowState.threadId)
  }

  function readAgain(projectId: string | undefined, threadId: string): void {
    const { messagesByThread, runningThreads } = state.getState()
    if (!projectId || !messagesByThread[threadId] || runningThreads.has(threadId)) return
    // What is on screen stays when the chat can't be read at this moment.
    threads.readThread(projectId, threadId).catch(() => {})
  }

  /** Follows a turn of another window, up to its last save. */
  async function readAlong({ key, turn }: ChatDraftChange): Promise<void> {
    const { projectId, threadId } = chatOfDraft(key)
    if (turn === null) readAgain(projectId, threadId)
    const { messagesByThread, windowStateByThread } = state.getState()
    if (!turn || !messagesByThread[threadId] || windowStateByThread[threadId]?.editable !== false) return
    // A new turn: its question may have left the draft for the disk already.
    if (lacksSomeOf(turn)) await threads.readThread(projectId, threadId).catch(() => {})
    // Missing messages come with later news.
    if (!lacksSomeOf(turn)) threads.follow(threadId, messages => withDraftMessages(messages, turn.messages))
  }

  function lacksSomeOf({ threadId, messages }: TurnDraft): boolean {
    const known = new Set(state.getState().messagesByThread[threadId]?.map(({ id }) => id))
    return messages.some(({ id }) => !known.has(id))
  }

  const unsubscribe = bridge.onChatWindowState(note)

  return {
    /** The state of a chat, whether it is shown or not; nothing where nobody can tell. */
    ask: async (threadId: string): Promise<ChatWindowState | undefined> =>
      bridge.getChatWindowState({ threadId }).catch(() => undefined),

    showThread(projectId: string, threadId: string, pane?: 'split'): () => void {
      shown.set(pane, threadId)
      bridge.getChatWindowState({ threadId, resume: true, pane }).then(note, () => {})
      void threads.loadThreadIntoWindow(projectId, threadId)
      return () => {
        if (shown.get(pane) === threadId) shown.delete(pane)
        bridge.releaseChatWindow({ threadId, pane }).catch(() => {})
      }
    },

    /** Gives back a chat that was only written to and isn't shown here. */
    leaveUnlessShown(threadId: string): void {
      if (![...shown.values()].includes(threadId)) bridge.releaseChatWindow({ threadId }).catch(() => {})
    },

    readAlong,
    close: unsubscribe,
  }
}

export type ChatWindows = ReturnType<typeof createChatWindows>
