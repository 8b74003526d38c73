/** A stand-in for the main process, for tests: its own rules for saved chats and windows, and engines that say what a test says. */
import { createMainBridge } from '../../bridge/main'
import type { Bridge } from '../../bridge/page'
import { chatWindowsFeature } from '../../src/features/chat/chatWindows'
import { chatDraftsFeature } from '../../src/features/threads/chatDrafts'
import { keptDeskChatsFeature } from '../../src/features/threads/keptDeskChats'
import { savedChatsFeature } from '../../src/features/threads/savedChats'
import { createShownChats } from '../../src/lib/chat/ownership/shownChats'
import { createWindowChatOwnership } from '../../src/lib/chat/ownership/windowChatOwnership'
import { createChatDrafts } from '../../src/lib/threads/drafts/chatDrafts'
import { chatOfDraft } from '../../src/lib/threads/drafts/draftKey'
import type { ChatsNeeds } from '../../src/renderer/chat/model/createChats'
import type { ChatDraft, ChatEventEnvelope, TarquenEvent, Thread } from '../../src/types'
import { fakeIpc } from '../support/fakeIpc'
import { noThreadNeighbours } from '../support/neighbours'
import { memoryThreads } from './memoryThreads'

export interface EngineTurn {
  requestId: string
  threadId: string
  message: string
  resume?: string | null
  openDocPath?: string
  /** How it was asked to stop. */
  stoppedBy?: string
  say(event: TarquenEvent): void
  end(): void
  /** Ends the reply, and works on by itself. */
  goOn(): void
  fail(error: string): void
}

/** A later start finds the `disk` of an earlier one. */
export function createFakeMain(
  disk = { saved: new Map<string, Thread>(), drafts: new Map<string, string>() },
) {
  const { saved } = disk
  const turns: EngineTurn[] = []
  /** What earlier versions have left in the browser. */
  const storage = new Map<string, string>()
  const localStorage: Partial<Storage> = {
    get length() {
      return storage.size
    },
    key: place => [...storage.keys()][place] ?? null,
    getItem: key => storage.get(key) ?? null,
    removeItem: key => void storage.delete(key),
  }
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
  const threads = memoryThreads(saved, {
    deleteRest: (...chat) => deleteDraft(...chat),
    deleted: ({ projectId, id: threadId }) => push({ type: 'thread-deleted', projectId, threadId }),
  })
  const drafts = createChatDrafts({
    files: {
      readAll: async () => [...disk.drafts.values()].map(text => JSON.parse(text) as ChatDraft),
      write: async draft => void disk.drafts.set(draft.key, JSON.stringify(draft)),
      remove: async key => void disk.drafts.delete(key),
    },
    readMessages: async key => saved.get(chatOfDraft(key).threadId)?.messages ?? [],
  })
  const { deleteDraft } = chatDraftsFeature({
    bridge: main,
    isTrustedSender: () => true,
    drafts,
    threads,
    pages: () => Array.from(windows.values(), ({ page }) => page),
  })
  const needs = {
    bridge: main,
    isTrustedSender: () => true,
    threads,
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
      localStorage,
      requestAnimationFrame: (show: () => void) => setTimeout(show, 16),
    })

    function start(payload: {
      requestId: string
      threadId?: string
      message: string
      resume?: string | null
      openDocPath?: string
    }) {
      const { requestId, threadId = '', message, resume, openDocPath } = payload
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
        openDocPath,
        say: data => tell({ type: 'data', requestId, data }),
        end: () => finish({ type: 'end', requestId }),
        goOn() {
          finish({ type: 'end', requestId })
          ownership.notePursuit(threadId, requestId)
        },
        fail: error => finish({ type: 'error', requestId, error }),
      })
    }

    const bridge: Bridge = {
      ...tarquen,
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
      givenNameOf: () => undefined,
      moveGivenName: () => {},
      engineDefaults: () => ({ backend: 'claude' }),
      fitToModel: engine => engine,
      hooks: () => [],
    } satisfies ChatsNeeds
  }

  return {
    disk,
    saved,
    turns,
    storage,
    openWindow,
    closeWindow(windowId: number): void {
      const { id } = windows.get(windowId)!.page
      windows.delete(windowId)
      drafts.windowClosed(id)
      ownership.close(id)
    },
    push,
    quit: drafts.writeAll,
    /** Whatever it still writes is lost. */
    kill: (): typeof disk => ({ saved: new Map(saved), drafts: new Map(disk.drafts) }),
  }
}
