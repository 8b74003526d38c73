/** Messages from the windows' pages. What is registered here answers them. */
import { EventEmitter } from 'node:events'
import type { WebFrameMain } from './frames'
import type { PageLine } from './messageServer'
import { type ToMain, withoutAbsent } from './page/messages'
import type { WebContents } from './webContents'

/** Where a message comes from: the page, and the frame in it whose document sent it. */
export interface IpcMainInvokeEvent {
  sender: WebContents
  senderFrame: WebFrameMain
}

export interface IpcMainEvent extends IpcMainInvokeEvent {
  /** Answers into the frame that sent the message. */
  reply(channel: string, ...args: unknown[]): void
}

// Whoever registers for a channel knows what comes there.
// biome-ignore lint/suspicious/noExplicitAny: see above
type Args = any[]
export type IpcMainHandler = (event: IpcMainInvokeEvent, ...args: Args) => unknown

const handlers = new Map<string, IpcMainHandler>()

class IpcMain extends EventEmitter<Record<string, [event: IpcMainEvent, ...args: Args]>> {
  /** The one that answers a channel's requests. */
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

/** Hands a page's message to what is registered for it, and the answer back. */
export async function deliver(
  message: Exclude<ToMain, ['path', ...unknown[]]>,
  from: IpcMainInvokeEvent,
  line: PageLine,
): Promise<void> {
  const [kind, channel, args] = message
  if (kind === 'send') {
    const reply = (name: string, ...values: unknown[]) => line.post(['push', name, withoutAbsent(values)])
    // Without a listener an emitter takes some names, like "error", for its own.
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
