/** A stand-in for the main process, for tests: saved chats, which window may change them, and engines that say what a test says. */
import type { Bridge } from '../../bridge/page'
import type { ChatsNeeds } from '../../src/renderer/chat/model/createChats'
import type { ChatEventEnvelope, ChatWindowState, TarquenEvent, Thread } from '../../src/types'

export interface EngineTurn {
  requestId: string
  threadId: string
  message: string
  resume?: string | null
  /** How it was asked to stop. */
  stoppedBy?: string
  say(event: TarquenEvent): void
  end(): void
  fail(error: string): void
}

type Listener<Payload> = (payload: Payload) => void

export function createFakeMain() {
  const saved = new Map<string, Thread>()
  const turns: EngineTurn[] = []
  const running = new Map<string, { windowId: number; threadId: string }>()
  const editors = new Map<string, number>()
  const stateListeners = new Map<Listener<ChatWindowState>, number>()
  const storage = new Map<string, string>()
  const pages = new Set<EventTarget>()
  const everyone = new Set<Listener<ChatEventEnvelope>>()

  function stateFor(windowId: number, threadId: string): ChatWindowState {
    const turn = [...running.values()].find(turn => turn.threadId === threadId)
    const editor = editors.get(threadId)
    return {
      threadId,
      active: Boolean(turn),
      owned: turn?.windowId === windowId,
      editable: editor === undefined || editor === windowId,
      ownerWindowId: editor ?? null,
    }
  }

  function tellStates(threadId: string): void {
    for (const [listen, windowId] of stateListeners) listen(stateFor(windowId, threadId))
  }

  function edit(windowId: number, threadId: string): void {
    if (!stateFor(windowId, threadId).editable) throw new Error('This chat is open in another Nuvro window.')
    editors.set(threadId, windowId)
  }

  /** The page of one window. A reload opens it again under the same id. */
  function openWindow(windowId: number) {
    const chatListeners = new Set<Listener<ChatEventEnvelope>>()
    const page: EventTarget = new EventTarget()
    Object.assign(page, {
      localStorage: storageFor(page),
      requestAnimationFrame: (show: () => void) => setTimeout(show, 16),
    })
    pages.add(page)

    function start(payload: {
      requestId: string
      threadId?: string
      message: string
      resume?: string | null
    }) {
      const { requestId, threadId = '', message, resume } = payload
      const tell = (event: ChatEventEnvelope) => {
        for (const listen of chatListeners) listen(event)
      }
      const finish = (event: ChatEventEnvelope) => {
        running.delete(requestId)
        tell(event)
        tellStates(threadId)
      }
      edit(windowId, threadId)
      running.set(requestId, { windowId, threadId })
      tellStates(threadId)
      turns.push({
        requestId,
        threadId,
        message,
        resume,
        say: data => tell({ type: 'data', requestId, data: structuredClone(data) }),
        end: () => finish({ type: 'end', requestId }),
        fail: error => finish({ type: 'error', requestId, error }),
      })
    }

    const bridge: Partial<Bridge> = {
      onChatEvent(listen) {
        chatListeners.add(listen)
        everyone.add(listen)
        return () => chatListeners.delete(listen)
      },
      onChatWindowState(listen) {
        stateListeners.set(listen, windowId)
        return () => stateListeners.delete(listen)
      },
      startLocalChat: start,
      startCodexChat: start,
      startHomeChat: ({ messages, draftTarget, ...turn }) =>
        start({ ...turn, message: JSON.stringify({ messages, draftTarget }) }),
      abortChat(requestId, source) {
        const turn = turns.find(turn => turn.requestId === requestId)
        if (turn && running.get(requestId)?.windowId === windowId) turn.stoppedBy = source
        running.delete(requestId)
      },
      steerChat: async ({ text }) =>
        text.includes('queue') ? { ok: false, fallback: 'queue' } : { ok: true, mode: 'live' },
      getChatWindowState: async ({ threadId = '' }) => stateFor(windowId, threadId),
      async releaseChatWindow({ threadId }) {
        if (editors.get(threadId) !== windowId) return false
        editors.delete(threadId)
        tellStates(threadId)
        return true
      },
      listThreads: async projectId => [...saved.values()].filter(thread => thread.projectId === projectId),
      loadThread: async (_, threadId) => structuredClone(saved.get(threadId)) ?? null,
      async saveThread(thread) {
        edit(windowId, thread.id)
        saved.set(thread.id, structuredClone(thread))
        return thread
      },
      async upsertThreadMessage(_, threadId, message) {
        edit(windowId, threadId)
        const thread = saved.get(threadId)!
        const others = thread.messages.filter(({ id }) => id !== message.id)
        saved.set(threadId, { ...thread, messages: [...others, structuredClone(message)] })
        return thread
      },
      persistInterruptedTurnReceipt: async receipt => ({ ...receipt, path: '/receipts/1.json' }),
    }
    return {
      bridge,
      page: page as Window,
      showChat: () => {},
      findProject: () => undefined,
      engineDefaults: () => ({ backend: 'claude' }),
      fitToModel: engine => engine,
      hooks: () => [],
    } satisfies ChatsNeeds
  }

  /** All windows share it; the others hear of a change. */
  function storageFor(own: EventTarget): Storage {
    const tellOthers = (key: string, newValue: string | null) => {
      for (const page of pages)
        if (page !== own) page.dispatchEvent(Object.assign(new Event('storage'), { key, newValue }))
    }
    return {
      get length() {
        return storage.size
      },
      key: place => [...storage.keys()][place] ?? null,
      getItem: key => storage.get(key) ?? null,
      setItem(key, value) {
        storage.set(key, value)
        tellOthers(key, value)
      },
      removeItem(key) {
        if (storage.delete(key)) tellOthers(key, null)
      },
      clear: () => storage.clear(),
    }
  }

  return {
    saved,
    turns,
    storage,
    openWindow,
    push(event: ChatEventEnvelope): void {
      for (const listen of everyone) listen(event)
    },
  }
}
