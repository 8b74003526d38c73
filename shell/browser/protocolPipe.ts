/**
 * The browser's protocol over two pipes: one JSON message after another, each ended by a NUL byte. No port is open, so
 * nobody else on the machine can control the browser.
 */
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** A line to the browser itself, or to one of its pages, frames and workers. */
export interface ProtocolSession {
  /** Sends a command. Fails with the browser's own message, or if the browser or the page has gone. */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>
  /** Returns a function that removes the listener. */
  on<Event extends keyof Events>(event: Event, listener: (...payload: Events[Event]) => void): () => void
}

export interface ProtocolPipe extends ProtocolSession {
  /** Returns the session with an id from `Target.attachToTarget` or an attached event. */
  session(id: string): ProtocolSession
  /** Settles when the browser has ended, for whatever reason. */
  readonly closed: Promise<void>
}

interface Answer {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

type Listener = (payload: unknown) => void

export function connectProtocolPipe(toBrowser: Writable, fromBrowser: Readable): ProtocolPipe {
  const waiting = new Map<number, { session: string; settle: (answer: Answer) => void }>()
  const listeners = new Map<string, Set<Listener>>()
  let lastId = 0
  let gone = false

  function session(id: string): ProtocolSession {
    return {
      send: (method, ...params) =>
        new Promise((resolve, reject) => {
          if (gone) return reject(new Error(`${method}: the browser has gone`))
          const message = { id: ++lastId, method, params: params[0], ...(id && { sessionId: id }) }
          waiting.set(message.id, {
            session: id,
            settle: ({ error, result }) =>
              error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result as never),
          })
          toBrowser.write(`${JSON.stringify(message)}\0`)
        }),
      on(event, listener) {
        const key = `${id} ${event}`
        const own: Listener = payload => (listener as Listener)(payload)
        listeners.set(key, (listeners.get(key) ?? new Set()).add(own))
        return () => listeners.get(key)?.delete(own)
      },
    }
  }

  function receive(text: string) {
    const message = JSON.parse(text) as Answer
    if (message.id !== undefined) {
      const call = waiting.get(message.id)
      waiting.delete(message.id)
      call?.settle(message)
      return
    }
    for (const listener of [...(listeners.get(`${message.sessionId ?? ''} ${message.method}`) ?? [])])
      call(listener, message.params)
    if (message.method === 'Target.detachedFromTarget')
      forget((message.params as { sessionId: string }).sessionId)
  }

  /** An error in a listener is thrown later, as an uncaught one, so that the next messages are still read. */
  function call(listener: Listener, payload: unknown) {
    try {
      listener(payload)
    } catch (error) {
      queueMicrotask(() => {
        throw error
      })
    }
  }

  /** Drops the listeners and calls of a page that has gone: the browser doesn't answer such calls. */
  function forget(id: string) {
    for (const key of listeners.keys()) if (key.startsWith(`${id} `)) listeners.delete(key)
    for (const [call, { session, settle }] of waiting) {
      if (session !== id) continue
      waiting.delete(call)
      settle({ error: { message: 'the page has gone' } })
    }
  }

  const closed = new Promise<void>(resolve => {
    let parts: Buffer[] = []
    fromBrowser.on('data', (chunk: Buffer) => {
      let start = 0
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        parts.push(chunk.subarray(start, end))
        start = end + 1
        const text = Buffer.concat(parts).toString('utf8')
        parts = []
        receive(text)
      }
      if (start < chunk.length) parts.push(chunk.subarray(start))
    })
    const end = () => {
      if (gone) return
      gone = true
      for (const { settle } of waiting.values()) settle({ error: { message: 'the browser has gone' } })
      waiting.clear()
      resolve()
    }
    fromBrowser.on('close', end)
    // If the browser ends while we write to it, 'close' reports that as well.
    fromBrowser.on('error', end)
    toBrowser.on('error', end)
  })

  return { ...session(''), session, closed }
}
