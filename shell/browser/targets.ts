/**
 * Recognises the browser's pages and takes them over. Each page begins at an address that holds a token, since the
 * browser doesn't tell which page a request has opened. A page that nobody expects is closed again.
 */
import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type { EnginePageEvents } from './engineWindows'
import type { ProtocolPipe, ProtocolSession } from './protocolPipe'

export interface Target {
  readonly targetId: string
  readonly page: ProtocolSession
  readonly events: EventEmitter<EnginePageEvents>
  readonly closed: Promise<void>
  close(): Promise<void>
}

export interface TargetsNeeds {
  pipe: ProtocolPipe
  browserClosed: Promise<void>
  /** The browser opened a page that neither the application nor a page of its own asked for. */
  uninvited: (url: string) => void
}

export type Targets = ReturnType<typeof followTargets>

const TOKEN = /opening-[\da-f-]{36}/

export const newToken = (): string => `opening-${randomUUID()}`

export function followTargets({ pipe, browserClosed, uninvited }: TargetsNeeds) {
  const known = new Map<string, { events: Target['events']; ended: () => void }>()
  const expected = new Map<string, { resolve(target: Promise<Target>): void; reject(error: Error): void }>()

  pipe.on('Target.targetCreated', ({ targetInfo }) => meet(targetInfo))
  pipe.on('Target.targetInfoChanged', ({ targetInfo }) => meet(targetInfo))
  pipe.on('Target.targetDestroyed', ({ targetId }) => {
    known.get(targetId)?.ended()
    known.delete(targetId)
  })
  pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) =>
    known.get(targetId)?.events.emit('crashed', status, errorCode),
  )
  void browserClosed.then(() => {
    for (const { ended } of known.values()) ended()
    for (const { reject } of expected.values()) reject(new Error('The browser ended before the page opened.'))
  })

  return {
    /** Waits for a new page. `open` makes the browser open it with the token somewhere in its address. */
    open(
      open: (token: string, arrived: Promise<unknown>) => Promise<unknown>,
      token = newToken(),
    ): Promise<Target> {
      const arrived = new Promise<Target>((resolve, reject) => expected.set(token, { resolve, reject }))
      open(token, arrived).catch(error => {
        expected.get(token)?.reject(error)
        expected.delete(token)
      })
      return arrived
    },
    attach,
  }

  function meet({ type, url, targetId, openerId }: Protocol.Target.TargetInfo) {
    if (known.has(targetId)) return
    const token = TOKEN.exec(url)?.[0] ?? ''
    const opening = expected.get(token)
    // The type isn't checked here: a busy browser may report a view's address before the view has its type, and never
    // again.
    if (opening) {
      expected.delete(token)
      return opening.resolve(attach(targetId))
    }
    // The browser's own tools, its print preview and its PDF viewer are pages too, and stay open.
    if (!['page', 'app'].includes(type) || !url || /^(devtools:|chrome:\/\/print)/.test(url)) return
    known.set(targetId, { events: new EventEmitter(), ended: gone })
    void pipe.send('Target.closeTarget', { targetId }).catch(gone)
    // A page with a token that comes too late is ours. It was opened in another way meanwhile.
    if (token) return
    if (openerId) known.get(openerId)?.events.emit('pop-up', url, false)
    else uninvited(url)
  }

  async function attach(targetId: string): Promise<Target> {
    const events = new EventEmitter<EnginePageEvents>()
    const closed = new Promise<void>(ended => known.set(targetId, { events, ended }))
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true })
    return {
      targetId,
      page: pipe.session(sessionId),
      events,
      closed,
      async close() {
        await pipe.send('Target.closeTarget', { targetId }).catch(gone)
        await closed
      },
    }
  }
}

/** Catches the errors of calls that can fail only because their page or window has gone already. */
export const gone = () => {}
