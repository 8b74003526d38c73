/** A stand-in for the main process, for tests: its own rules for saved chats and windows, and engines that say what a test says. */
import { createMainBridge } from '../../bridge/main'
import type { Bridge } from '../../bridge/page'
import { chatWindowsFeature } from '../../src/features/chat/chatWindows'
import { keptDeskChatsFeature } from '../../src/features/threads/keptDeskChats'
import { savedChatsFeature } from '../../src/features/threads/savedChats'
import { createShownChats } from '../../src/lib/chat/ownership/shownChats'
import { createWindowChatOwnership } from '../../src/lib/chat/ownership/windowChatOwnership'
import type { ChatsNeeds } from '../../src/renderer/chat/model/createChats'
import type { ChatEventEnvelope, TarquenEvent, Thread } from '../../src/types'
import { fakeIpc } from '../support/fakeIpc'
import { noThreadNeighbours } from '../support/neighbours'
import { memoryThreads } from './memoryThreads'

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

export function createFakeMain() {
  const saved = new Map<string, Thread>()
  const turns: EngineTurn[] = []
  const storage = new Map<string, string>()
  const pages = new Set<EventTarget>()
  const { ipcMain, openPage } = fakeIpc()
  /** By id. A reload opens the same one again. */
  const windows = new Map<number, ReturnType<typeof openPage>>()
  const main = createMainBridge(ipcMain)
  const push = (event: ChatEventEnvelope): true => {
    for (const { page } of windows.values()) main.push(page, 'onChatEvent', event)
    return true
  }
  const ownership = createWindowChatOwnership({ changed: threadId => tellWindows(threadId) })
  const { tellWindows } = chatWindowsFeature({
    bridge: main,
    isTrustedSender: () => true,
    ownership,
    shownChats: createShownChats(),
    mainAppWindows: () =>
      Array.from(windows.values(), ({ page }) => ({ webContents: page, isDestroyed: () => false })),
  })
  const needs = {
    bridge: main,
    isTrustedSender: () => true,
    threads: memoryThreads(saved, (projectId, threadId) =>
      push({ type: 'thread-deleted', projectId, threadId }),
    ),
    ownership,
    broadcastChatEvent: push,
    neighbours: noThreadNeighbours,
  }
  savedChatsFeature(needs)
  keptDeskChatsFeature(needs)

  function openWindow(windowId: number) {
    const window = windows.get(windowId) ?? openPage()
    windows.set(windowId, window)
    const { tarquen } = window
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
      const tell = (event: ChatEventEnvelope) => main.push(window.page, 'onChatEvent', event)
      const finish = (event: ChatEventEnvelope) => {
        ownership.finish(requestId)
        tell(event)
      }
      ownership.claim(window.page.id, requestId, threadId || `request:${requestId}`)
      turns.push({
        requestId,
        threadId,
        message,
        resume,
        say: data => tell({ type: 'data', requestId, data }),
        end: () => finish({ type: 'end', requestId }),
        fail: error => finish({ type: 'error', requestId, error }),
      })
    }

    const bridge: Partial<Bridge> = {
      onChatEvent: tarquen.onChatEvent,
      onChatWindowState: tarquen.onChatWindowState,
      getChatWindowState: tarquen.getChatWindowState,
      releaseChatWindow: tarquen.releaseChatWindow,
      listThreads: tarquen.listThreads,
      loadThread: tarquen.loadThread,
      saveThread: tarquen.saveThread,
      upsertThreadMessage: tarquen.upsertThreadMessage,
      archiveThread: tarquen.archiveThread,
      deleteThread: tarquen.deleteThread,
      keepDeskChat: tarquen.keepDeskChat,
      restoreDeskChat: tarquen.restoreDeskChat,
      startLocalChat: start,
      startCodexChat: start,
      startHomeChat: ({ messages, draftTarget, ...turn }) =>
        start({ ...turn, message: JSON.stringify({ messages, draftTarget }) }),
      abortChat(requestId, source) {
        const turn = turns.find(turn => turn.requestId === requestId)
        if (turn && ownership.canAbort(window.page.id, requestId)) turn.stoppedBy = source
        ownership.finish(requestId)
      },
      steerChat: async ({ text }) =>
        text.includes('queue') ? { ok: false, fallback: 'queue' } : { ok: true, mode: 'live' },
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
    push,
  }
}
