/**
 * The main process's end of the pages' lines: one WebSocket server on the loopback interface. A page's document first
 * tells us, through the browser, a secret word, and then opens its line with it. Word and origin are checked at the
 * handshake: nothing is read from anybody else.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import type { WebSocket } from 'ws'
import type { ToMain, ToPage } from './page/messages'
import { whileStarting } from './startEngine'

export interface PageLine {
  /** Sends messages in the order of the calls. They wait until the page's socket is open. */
  post(message: ToPage): void
  close(): void
}

export interface MessageServer {
  readonly address: string
  /** Returns the line that a document of this origin opens with this word. A word works only once. */
  expectLine(word: string, origin: string, receive: (message: ToMain) => void): PageLine
}

interface Expected {
  origin: string
  open(socket: WebSocket): void
}

/** Well below the longest text that a message of this size can become. */
const LARGEST_MESSAGE = 256 * 1024 * 1024
/**
 * The word comes both through the browser and with the socket's handshake. The first to arrive waits this long for the
 * other.
 */
const PATIENCE_MS = 10_000

let server: Promise<MessageServer> | undefined

export function messageServer(): Promise<MessageServer> {
  server ??= openServer()
  return server
}

// The server is started early, so that the first page finds it open.
whileStarting(messageServer)

async function openServer(): Promise<MessageServer> {
  // `ws` is imported only here, because it loads much of Node.js's network code.
  const { WebSocketServer } = await import('ws')
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE })
  const expected = new Map<string, Expected>()
  /** Handshakes that arrived before their word. */
  const early = new Map<string, () => void>()

  function shakeHands(request: IncomingMessage, connection: Duplex, head: Buffer) {
    const word = request.url?.slice(1) ?? ''
    connection.on('error', () => connection.destroy())
    const tooLate = setTimeout(() => {
      early.delete(word)
      connection.destroy()
    }, PATIENCE_MS).unref()
    const admit = () => {
      clearTimeout(tooLate)
      early.delete(word)
      const line = expected.get(word)
      if (!line || line.origin !== request.headers.origin) return void connection.destroy()
      expected.delete(word)
      sockets.handleUpgrade(request, connection, head, line.open)
    }
    if (expected.has(word)) admit()
    else early.set(word, admit)
  }

  const server = createServer((_request, response) => response.writeHead(404).end()).on('upgrade', shakeHands)
  await once(server.listen(0, '127.0.0.1'), 'listening')

  return {
    address: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    expectLine(word, origin, receive) {
      let waiting: string[] = []
      let socket: WebSocket | undefined
      expected.set(word, {
        origin,
        open(opened) {
          socket = opened
          opened.on('error', () => opened.terminate())
          opened.on('message', text => receive(JSON.parse(String(text))))
          for (const text of waiting) opened.send(text)
          waiting = []
        },
      })
      setTimeout(() => expected.delete(word), PATIENCE_MS).unref()
      early.get(word)?.()
      return {
        post(message) {
          const text = JSON.stringify(message)
          if (socket) socket.send(text)
          else waiting.push(text)
        },
        close() {
          expected.delete(word)
          socket?.terminate()
        },
      }
    },
  }
}
