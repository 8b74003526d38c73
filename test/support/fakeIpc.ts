/** The road between pages and the main process, in memory. Values are copied on the way, as between processes. */
import { EventEmitter } from 'node:events'
import { createMainBridge } from '../../bridge/main'
import { createBridge } from '../../bridge/page'
import type { Page, PageMessage } from '../../src/lib/security/pages'

type Listener = (message: PageMessage, ...values: unknown[]) => unknown

export function fakeIpc() {
  const handlers = new Map<string, Listener>()
  const messages = new EventEmitter()
  let pages = 0

  const ipcMain = {
    handle(channel: string, listener: Listener) {
      if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
      handlers.set(channel, listener)
    },
    on: (channel: string, listener: Listener) => messages.on(channel, listener),
  }

  /** A page with its bridge; `sent` lists what went out from it, in order. */
  function openPage({ getPathForFile = async (_file: File) => '' } = {}) {
    const events = new EventEmitter()
    const sent: [channel: string, ...values: unknown[]][] = []
    const frame = { url: 'file:///app/dist/index.html', parent: null, isDestroyed: () => false }
    const page: Page = {
      id: ++pages,
      mainFrame: frame,
      isDestroyed: () => false,
      getURL: () => frame.url,
      send: (channel, ...values) => void events.emit(channel, {}, ...structuredClone(values)),
    }
    const message: PageMessage = { sender: page, senderFrame: frame }

    const ipcRenderer = {
      async invoke(channel: string, ...values: unknown[]) {
        sent.push([channel, ...structuredClone(values)])
        const handler = handlers.get(channel)
        if (!handler) throw new Error(`No handler registered for '${channel}'`)
        return structuredClone(await handler(message, ...structuredClone(values)))
      },
      send(channel: string, ...values: unknown[]) {
        sent.push([channel, ...structuredClone(values)])
        messages.emit(channel, message, ...structuredClone(values))
      },
      on: (channel: string, listener: (...values: unknown[]) => void) => events.on(channel, listener),
      removeListener: (channel: string, listener: (...values: unknown[]) => void) =>
        events.removeListener(channel, listener),
    }
    return { page, sent, tarquen: createBridge({ ipcRenderer, getPathForFile, windowTarget: null }) }
  }

  return { ipcMain, openPage }
}

/** The main side of the bridge and one page that talks to it: what a feature's test needs. */
export function fakeBridge() {
  const { ipcMain, openPage } = fakeIpc()
  return { bridge: createMainBridge(ipcMain), ...openPage() }
}
