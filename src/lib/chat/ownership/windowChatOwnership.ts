/**
 * Which window may change which chat. Windows save a chat whole, so two of them at work on one chat would undo each
 * other's turns: every chat has one editor at a time, and the other windows show it. Windows are known by the id of
 * their page, which is never given again and outlives a reload.
 */
import type { ChatWindowState, Thread } from '../../../types'
import { CHANGED_ELSEWHERE, OPEN_ELSEWHERE } from '../sharedTexts'
import { chatFingerprint } from './chatFingerprint'

const WINDOW_CLOSED = 'This Nuvro window has closed. The chat was not changed.'
const ALREADY_ANSWERING = 'This chat already has an active reply. Wait for it to finish.'
const INVALID_REQUEST = 'This chat request is already active or invalid.'

interface Turn {
  windowId: number
  threadId: string
}

/** What the registry remembers of a window as long as it is open. */
interface WindowView {
  /** Fingerprints of the copies that it last loaded or saved. */
  observed: Map<string, string>
  /** Chats that it has moved on from. A last save of one may still be on its way. */
  departed: Set<string>
}

export interface WindowChatOwnershipNeeds {
  /** Hears of every change of a chat's editor or running turn. */
  changed?: (threadId: string) => void
}

export type WindowChatOwnership = ReturnType<typeof createWindowChatOwnership>

export function createWindowChatOwnership({ changed = () => {} }: WindowChatOwnershipNeeds = {}) {
  /** The window that may change a chat, by chat. */
  const editors = new Map<string, number>()
  /** By request id, in the order in which they began. */
  const turns = new Map<string, Turn>()
  /** By chat: the request whose engine goes on after its reply. */
  const pursuits = new Map<string, string>()
  const views = new Map<number, WindowView>()
  const closedWindows = new Set<number>()

  const turnOf = (threadId: string) => [...turns.values()].find(turn => turn.threadId === threadId)

  function viewOf(windowId: number): WindowView {
    const view = views.get(windowId) ?? { observed: new Map(), departed: new Set() }
    views.set(windowId, view)
    return view
  }

  function free(threadId: string): void {
    editors.delete(threadId)
    changed(threadId)
  }

  /** Throws unless the window may change the chat. */
  function assertEditor(windowId: number, threadId: string): void {
    if (closedWindows.has(windowId)) throw new Error(WINDOW_CLOSED)
    if ((editors.get(threadId) ?? windowId) !== windowId) throw new Error(OPEN_ELSEWHERE)
  }

  /** True when the window would write over something that it has never seen. */
  function isStale(windowId: number, stored: Thread | null, incoming: Thread): boolean {
    if (!stored?.messages?.length) return false
    const latest = chatFingerprint(stored)
    return viewOf(windowId).observed.get(keyOf(incoming)) !== latest && chatFingerprint(incoming) !== latest
  }

  /** Notes that the window now holds this copy. */
  function observe<Seen extends Thread | null>(windowId: number, thread: Seen): Seen {
    if (thread?.projectId && thread.id && !closedWindows.has(windowId)) {
      viewOf(windowId).observed.set(keyOf(thread), chatFingerprint(thread))
    }
    return thread
  }

  return {
    assertEditor,
    observe,

    /** After a change that the window asked for: if it knew `before`, it knows `after`, too. */
    observeChange(windowId: number, before: Thread | null, after: Thread): void {
      const known = before && views.get(windowId)?.observed.get(keyOf(before))
      if (!before || known === chatFingerprint(before)) observe(windowId, after)
    },

    /** The main process made a change that is merged into every save: it makes no window's copy an old one. */
    observeMergedChange(before: Thread | null, after: Thread): void {
      const known = before?.messages.length ? chatFingerprint(before) : undefined
      for (const [windowId, { observed }] of views)
        if (!known || observed.get(keyOf(after)) === known) observe(windowId, after)
    },

    /** The chat, or the turn asked about, as this window may see it. */
    state(windowId: number, threadId = '', requestId = ''): ChatWindowState {
      const turn = requestId ? turns.get(requestId) : turnOf(threadId)
      const chat = turn?.threadId ?? threadId
      const editor = editors.get(chat)
      return {
        threadId: chat,
        active: turn !== undefined,
        owned: turn?.windowId === windowId,
        editable: editor === undefined || editor === windowId,
        ownerWindowId: editor ?? turn?.windowId ?? null,
        pursuit: pursuits.get(chat),
      }
    },

    isOpen: (threadId: string): boolean => editors.has(threadId),
    editorOf: (threadId: string): number | undefined => editors.get(threadId),

    /**
     * Call it before the window's copy replaces the stored one; throws when that would lose something. Also checks the
     * chat's editor: a second copy of the application may have written the chat.
     */
    assertWrite(windowId: number, stored: Thread | null, incoming: Thread): void {
      const threadId = incoming.id
      assertEditor(windowId, threadId)
      if (isStale(windowId, stored, incoming)) throw new Error(CHANGED_ELSEWHERE)
      // The last save of a page that already shows another chat is written, but doesn't take this one back.
      if (viewOf(windowId).departed.has(threadId)) return
      const isNews = !editors.has(threadId)
      editors.set(threadId, windowId)
      if (isNews) changed(threadId)
    },

    /** Lets a turn begin and makes its window the chat's editor, or throws. */
    claim(windowId: number, requestId: string, threadId: string): void {
      if (!requestId || !threadId || turns.has(requestId)) throw new Error(INVALID_REQUEST)
      assertEditor(windowId, threadId)
      if (turnOf(threadId)) throw new Error(ALREADY_ANSWERING)
      viewOf(windowId).departed.delete(threadId)
      editors.set(threadId, windowId)
      turns.set(requestId, { windowId, threadId })
      changed(threadId)
    },

    /** An engine works on by itself after the reply to this request; null when it no longer does. */
    notePursuit(threadId: string, requestId: string | null): void {
      if (requestId) pursuits.set(threadId, requestId)
      else pursuits.delete(threadId)
      changed(threadId)
    },

    pursuits: () => [...pursuits].map(([threadId, requestId]) => ({ threadId, requestId })),

    /** Only the window that began a turn may stop it. What goes on after a turn, the chat's editor may. */
    canAbort(windowId: number, requestId: string): boolean {
      const turn = turns.get(requestId)
      if (turn) return turn.windowId === windowId
      const [threadId] = [...pursuits].find(([, pursuit]) => pursuit === requestId) ?? []
      return threadId !== undefined && (editors.get(threadId) ?? windowId) === windowId
    },

    /** The window shows the chat again, so its next save may take it. */
    resume(windowId: number, threadId: string): void {
      views.get(windowId)?.departed.delete(threadId)
    },

    /** The window shows the chat no longer. True when that freed the chat; during a reply the window keeps it. */
    release(windowId: number, threadId: string): boolean {
      if (closedWindows.has(windowId) || !threadId) return false
      viewOf(windowId).departed.add(threadId)
      if (editors.get(threadId) !== windowId || turnOf(threadId)) return false
      free(threadId)
      return true
    },

    /** Call it at any end of a turn. */
    finish(requestId: string): void {
      const turn = turns.get(requestId)
      if (!turn) return
      turns.delete(requestId)
      const { windowId, threadId } = turn
      const hasLeft = views.get(windowId)?.departed.has(threadId)
      if (hasLeft && editors.get(threadId) === windowId && !turnOf(threadId)) free(threadId)
      else changed(threadId)
    },

    requestsFor: (windowId: number): string[] =>
      [...turns].filter(([, turn]) => turn.windowId === windowId).map(([requestId]) => requestId),

    /** The window has closed; its turns have been stopped before. */
    close(windowId: number): void {
      closedWindows.add(windowId)
      views.delete(windowId)
      for (const [requestId, turn] of turns) if (turn.windowId === windowId) turns.delete(requestId)
      for (const [threadId, editor] of editors) if (editor === windowId) free(threadId)
    },
  }
}

const keyOf = ({ projectId, id }: Thread) => `${projectId}:${id}`
