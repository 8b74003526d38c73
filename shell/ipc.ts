/** Messages from the windows' pages, and the listeners and handlers for them. */
import { EventEmitter } from 'node:events'
import type { WebFrameMain } from './frames'
import type { PageLine } from './messageServer'
import { type ToMain, withoutAbsent } from './page/messages'
import type { WebContents } from './webContents'

/** The sender of a message: the page, and the frame in it whose document sent it. */
export interface IpcMainInvokeEvent {
  sender: WebContents
  senderFrame: WebFrameMain
}

export interface IpcMainEvent extends IpcMainInvokeEvent {
  /** Sends an answer to the frame that sent the message. */
  reply(channel: string, ...args: unknown[]): void
}

// Each listener and handler knows the types of its channel's arguments.
// biome-ignore lint/suspicious/noExplicitAny: see above
type Args = any[]
export type IpcMainHandler = (event: IpcMainInvokeEvent, ...args: Args) => unknown

const handlers = new Map<string, IpcMainHandler>()

class IpcMain extends EventEmitter<Record<string, [event: IpcMainEvent, ...args: Args]>> {
  /** Sets the only handler that answers a channel's requests. */
  handle(channel: string, handler: IpcMainHandler): void {
    if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
    handlers.set(channel, handler)
  }

  handleOnce(channel: string, handler: IpcMainHandler): void {
    this.handle(channel, (event, ...args) => {
      this.removeHandler(channel)
      return handler(event, ...args)
    })
  }

  removeHandler(channel: string): void {
    handlers.delete(channel)
  }
}

export const ipcMain = new IpcMain()

/** Passes a page's message to its listeners or its handler, and the answer back. */
export async function deliver(
  message: Exclude<ToMain, ['path', ...unknown[]]>,
  from: IpcMainInvokeEvent,
  line: PageLine,
): Promise<void> {
  const [kind, channel, args] = message
  if (kind === 'send') {
    const reply = (name: string, ...values: unknown[]) => line.post(['push', name, withoutAbsent(values)])
    // Without listeners, an emitter handles some names, like "error", in its own way.
    if (ipcMain.listenerCount(channel)) ipcMain.emit(channel, { ...from, reply }, ...args)
    return
  }
  const id = message[3]
  try {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    const answer = await handler(from, ...args)
    line.post(answer === undefined ? ['done', id] : ['done', id, answer])
  } catch (error) {
    line.post(['failed', id, error instanceof Error ? error.message : String(error)])
  }
}
