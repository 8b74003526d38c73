/**
 * Where the pages' lines to the main process end: one WebSocket server on the loopback interface. A line belongs to
 * the document that told us, through the browser, with which word it would open. Nobody else gets in.
 */
import type { AddressInfo } from 'node:net'
import type { WebSocket } from 'ws'
import type { ToMain, ToPage } from './page/messages'
import { beforeReady } from './startEngine'

export interface PageLine {
  /** In the order of the calls; what is posted before the page's socket stands waits for it. */
  post(message: ToPage): void
  close(): void
}

export interface MessageServer {
  readonly address: string
  /** The line that opens with this word, once, from a document of this origin. */
  expectLine(word: string, origin: string, receive: (message: ToMain) => void): PageLine
}

/** A socket that has said its word. */
interface Caller {
  origin: string | undefined
  take(listen: (text: string) => void): WebSocket
}

interface Meeting {
  caller: Promise<Caller>
  arrive: (caller: Caller) => void
}

const LARGEST_MESSAGE = 512 * 1024 * 1024
/** The word comes through the browser and over the socket. So long one of them waits for the other. */
const PATIENCE_MS = 10_000

let server: Promise<MessageServer> | undefined

export function messageServer(): Promise<MessageServer> {
  server ??= openServer()
  return server
}

// The first page finds it open.
beforeReady(messageServer)

async function openServer(): Promise<MessageServer> {
  // Loaded while the browser comes up: it brings half of Node.js's network with it.
  const { WebSocketServer } = await import('ws')
  const meetings = new Map<string, Meeting>()

  /** Whoever comes second ends the meeting, so that a word serves once. */
  function meet(word: string): Meeting {
    const begun = meetings.get(word)
    if (begun) {
      meetings.delete(word)
      return begun
    }
    let arrive = (_: Caller) => {}
    const caller = new Promise<Caller>(resolve => {
      arrive = resolve
    })
    meetings.set(word, { caller, arrive })
    setTimeout(() => meetings.delete(word), PATIENCE_MS).unref()
    return { caller, arrive }
  }

  const sockets = new WebSocketServer({ host: '127.0.0.1', port: 0, maxPayload: LARGEST_MESSAGE })
  sockets.on('connection', (socket, { headers: { origin } }) => {
    const tooLate = setTimeout(() => socket.terminate(), PATIENCE_MS)
    let said: string[] = []
    let listen = (text: string) => {
      said.push(text)
    }
    socket.on('error', () => socket.terminate())
    socket.once('message', word => {
      socket.on('message', text => listen(String(text)))
      meet(String(word)).arrive({
        origin,
        take(listener) {
          clearTimeout(tooLate)
          for (const text of said) listener(text)
          said = []
          listen = listener
          return socket
        },
      })
    })
  })
  await new Promise(resolve => sockets.once('listening', resolve))

  return {
    address: `ws://127.0.0.1:${(sockets.address() as AddressInfo).port}`,
    expectLine(word, origin, receive) {
      let waiting: string[] = []
      let socket: WebSocket | undefined
      let closed = false
      void meet(word).caller.then(caller => {
        if (closed || caller.origin !== origin) return
        socket = caller.take(text => receive(JSON.parse(text)))
        for (const text of waiting) socket.send(text)
        waiting = []
      })
      return {
        post(message) {
          const text = JSON.stringify(message)
          if (socket) socket.send(text)
          else waiting.push(text)
        },
        close() {
          closed = true
          socket?.terminate()
        },
      }
    },
  }
}
