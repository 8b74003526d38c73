/** Messages between a page and the main process, in the order in which they were sent. */
import { ask, onPush, post } from './connection'
import { withoutAbsent } from './messages'

export interface IpcRendererEvent {
  sender: typeof ipcRenderer
}

// biome-ignore lint/suspicious/noExplicitAny: whoever listens on a channel knows what comes there
type Listener = (event: IpcRendererEvent, ...args: any[]) => void

const listeners = new Map<string, Listener[]>()

export const ipcRenderer = {
  send(channel: string, ...args: unknown[]): void {
    post(['send', channel, withoutAbsent(args)])
  },

  // biome-ignore lint/suspicious/noExplicitAny: the handler's answer, as it gave it
  invoke(channel: string, ...args: unknown[]): Promise<any> {
    return ask(id => ['invoke', channel, withoutAbsent(args), id])
  },

  on(channel: string, listener: Listener): void {
    if (listeners.size === 0) onPush(deliver)
    listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
  },

  removeListener(channel: string, listener: Listener): void {
    const left = [...(listeners.get(channel) ?? [])]
    const index = left.lastIndexOf(listener)
    if (index >= 0) left.splice(index, 1)
    listeners.set(channel, left)
  },
}

function deliver(channel: string, args: unknown[]) {
  for (const listener of listeners.get(channel) ?? []) {
    try {
      listener({ sender: ipcRenderer }, ...args)
    } catch (error) {
      // An error in one listener is reported to the page, and the other listeners still run.
      reportError(error)
    }
  }
}
