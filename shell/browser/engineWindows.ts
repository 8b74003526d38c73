/**
 * The windows of the running browser: how one is opened, recognised and taken over. Each begins with an empty page
 * whose address says which window it is, since the browser doesn't tell what came of a request for one.
 */
import { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { Rectangle } from '../geometry'
import type { ProtocolPipe, ProtocolSession } from './protocolPipe'

export interface WindowLook {
  title?: string
  /** Any colour that a style sheet may name, `light-dark(…)` as well. */
  backgroundColor?: string
}

export interface WindowRequest extends WindowLook {
  bounds?: Partial<Rectangle>
}

/** One page of the browser, in a window of its own. */
export interface EngineWindow {
  readonly targetId: string
  /** Commands and events of the page. */
  readonly page: ProtocolSession
  /** The window's number for `Browser.setWindowBounds` and its like. */
  readonly windowId: number
  readonly events: EventEmitter<EngineWindowEvents>
  /** Settles when the window has closed, whoever closed it. */
  readonly closed: Promise<void>
  close(): Promise<void>
}

interface EngineWindowEvents {
  /** The page's process has ended. */
  crashed: [status: string, exitCode: number]
  /** The page got itself a new window. It has been closed again. */
  'pop-up': [url: string]
}

export interface EngineWindowsNeeds {
  pipe: ProtocolPipe
  headless: boolean
  /** The address of the empty page. */
  emptyPage: string
  /** Starts the browser's program once more, which opens a window in the running browser. */
  startAgain: (address: string) => void
  browserClosed: Promise<void>
  /** The browser opened a page that neither the application nor a page of its own asked for. */
  uninvited: () => void
}

interface Known {
  url: string
  events: EventEmitter<EngineWindowEvents>
  closed: Promise<void>
  close: () => void
  page?: ProtocolSession
}

/** The window that the browser opens when it starts. */
const FIRST = 0
/** A page that is busy can't open a window for us; after this long the browser's own way is taken. */
const BUSY_PAGE_MS = 700

export const emptyPageAddress = (emptyPage: string, look: WindowLook = {}, id = FIRST): string =>
  `${emptyPage}#${new URLSearchParams({
    window: String(id),
    title: look.title ?? '',
    color: look.backgroundColor ?? '',
  })}`

export function createEngineWindows(needs: EngineWindowsNeeds) {
  const { pipe, headless, emptyPage, startAgain, browserClosed, uninvited } = needs
  const known = new Map<string, Known>()
  /** Windows on their way. */
  const expected = new Map<number, (targetId: string) => void>()
  let lastId = FIRST

  pipe.on('Target.targetCreated', ({ targetInfo }) => meet(targetInfo))
  pipe.on('Target.targetInfoChanged', ({ targetInfo }) => meet(targetInfo))
  pipe.on('Target.targetDestroyed', ({ targetId }) => {
    known.get(targetId)?.close()
    known.delete(targetId)
  })
  pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) =>
    known.get(targetId)?.events.emit('crashed', status, errorCode),
  )

  const browserGone = browserClosed.then((): never => {
    throw new Error('The browser ended before the window opened.')
  })
  browserGone.catch(gone)

  /** Waits until somebody takes it over. */
  let first: Promise<EngineWindow> | undefined = arrival(FIRST).then(attach)
  first.catch(gone)
  const firstPage = Promise.race([first, browserGone]).then(({ page }) => page)
  firstPage.catch(gone)

  return { firstPage, openWindow }

  async function openWindow(request: WindowRequest = {}): Promise<EngineWindow> {
    const ready = first
    first = undefined
    const window = await Promise.race([ready ?? openAnother(request).then(attach), browserGone])
    if (request.bounds) await place(window.windowId, request.bounds)
    return window
  }

  function arrival(id: number): Promise<string> {
    return new Promise(resolve => expected.set(id, resolve))
  }

  function meet({ type, url, targetId, openerId }: Protocol.Target.TargetInfo) {
    if (type !== 'page' || !url || url.startsWith('devtools:')) return
    const window = known.get(targetId)
    if (window) {
      window.url = url
      return
    }
    const ours = url.startsWith(emptyPage)
    const id = ours ? Number(new URLSearchParams(new URL(url).hash.slice(1)).get('window')) : -1
    const arrived = expected.get(id)
    if (arrived) {
      expected.delete(id)
      known.set(targetId, enter(url))
      return arrived(targetId)
    }
    void pipe.send('Target.closeTarget', { targetId }).catch(gone)
    // One of ours that comes too late was opened in another way meanwhile.
    if (ours) return
    if (openerId) known.get(openerId)?.events.emit('pop-up', url)
    else uninvited()
  }

  function enter(url: string): Known {
    let close = () => {}
    const closed = new Promise<void>(resolve => {
      close = resolve
    })
    void browserClosed.then(close)
    return { url, events: new EventEmitter(), closed, close }
  }

  async function attach(targetId: string): Promise<EngineWindow> {
    const window = known.get(targetId)
    const [{ sessionId }, { windowId }] = await Promise.all([
      pipe.send('Target.attachToTarget', { targetId, flatten: true }),
      pipe.send('Browser.getWindowForTarget', { targetId }),
    ])
    if (!window) throw new Error('The window closed as it opened.')
    const page = pipe.session(sessionId)
    window.page = page
    return {
      targetId,
      windowId,
      page,
      events: window.events,
      closed: window.closed,
      async close() {
        await pipe.send('Target.closeTarget', { targetId }).catch(gone)
        await window.closed
      },
    }
  }

  async function openAnother(request: WindowRequest): Promise<string> {
    const id = ++lastId
    const arrived = arrival(id)
    const url = emptyPageAddress(emptyPage, request, id)
    if (headless) {
      const { x: left, y: top, width, height } = request.bounds ?? {}
      await pipe.send('Target.createTarget', { url, newWindow: true, left, top, width, height })
      return arrived
    }
    // A page of ours opens it three times as fast, and at its place from the beginning.
    const opener = [...known.values()].findLast(({ page, url }) => page && url.startsWith('file:'))
    if (opener?.page) {
      void openFrom(opener.page, url, request.bounds)
      const quick = await Promise.race([arrived, browserGone, sleep(BUSY_PAGE_MS)])
      if (quick) return quick
    }
    startAgain(url)
    return arrived
  }

  async function place(windowId: number, { x: left, y: top, width, height }: Partial<Rectangle>) {
    // The browser remembers the state in which its last window closed.
    const { bounds } = await pipe.send('Browser.getWindowBounds', { windowId })
    if (bounds.windowState !== 'normal')
      await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
  }
}

/** In a world of our own, where the page can't have replaced `open`. */
async function openFrom(
  page: ProtocolSession,
  url: string,
  { x, y, width, height }: Partial<Rectangle> = {},
) {
  const place = Object.entries({ left: x, top: y, width, height }).filter(([, value]) => value !== undefined)
  const features = ['popup', 'noopener', ...place.map(([name, value]) => `${name}=${value}`)].join()
  try {
    const { frameTree } = await page.send('Page.getFrameTree')
    const world = await page.send('Page.createIsolatedWorld', { frameId: frameTree.frame.id })
    await page.send('Runtime.evaluate', {
      contextId: world.executionContextId,
      expression: `void open(${JSON.stringify(url)}, '', ${JSON.stringify(features)})`,
      userGesture: true,
    })
  } catch {
    // The page closed or moved on meanwhile; the browser's own way follows.
  }
}

/** Calls that only fail when what they close has gone already. */
const gone = () => {}
