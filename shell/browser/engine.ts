/**
 * The running browser that draws the application's windows. It works on a profile folder of the application's own,
 * speaks to nobody but this process and ends with it: when its pipe closes, it leaves.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { Rectangle } from '../geometry'
import { findBrowser } from './findBrowser'
import { prepareProfile } from './profile'
import { connectProtocolPipe, type ProtocolSession } from './protocolPipe'
import { browserSwitches } from './switches'

export interface EngineOptions {
  /** The browser's profile: window storage, caches, cookies. */
  profileFolder: string
  /** Pages load and paint, no window shows. */
  headless: boolean
  /** What the first window looks like until somebody takes it over. */
  firstWindow?: WindowLook
  /** Further command-line switches, with their dashes. */
  switches?: string[]
}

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

export interface EngineWindowEvents {
  /** The page's process has ended. */
  crashed: [status: string, exitCode: number]
  /** The page got a new window past its script. It has been closed again. */
  'pop-up': [url: string]
}

export interface Engine {
  readonly headless: boolean
  /** Commands and events of the browser as a whole. */
  readonly browser: ProtocolSession
  /** The session of any other target, by the id that the browser gave it. */
  session(id: string): ProtocolSession
  /** A window without tabs or address bar, showing an empty page. */
  openWindow(request?: WindowRequest): Promise<EngineWindow>
  /**
   * An empty page that no window shows and that never paints. It lives as long as the browser, and answers what
   * only a page can: the look of the system, its displays, its clipboard.
   */
  hiddenPage(): Promise<ProtocolSession>
  /** Settles when the browser has ended, however it ended. On Linux and Windows it ends with its last window. */
  readonly closed: Promise<void>
  quit(): Promise<void>
}

interface OpenWindow {
  page?: ProtocolSession
  events: EventEmitter<EngineWindowEvents>
  closed: () => void
}

/** How long the browser may take to close its windows and write its profile before it is ended by force. */
const QUIT_PATIENCE_MS = 3000
/** A page that is busy can't open a window for us; after this long the browser's own way is taken. */
const BUSY_PAGE_MS = 700

export async function launchEngine(options: EngineOptions): Promise<Engine> {
  const program = findBrowser()
  if (!program) throw new Error('No Chromium, Chrome, Edge or Brave was found on this computer.')
  const { headless, profileFolder } = options
  const emptyPage = await prepareProfile(profileFolder)

  const switches = [
    `--user-data-dir=${profileFolder}`,
    ...browserSwitches({ platform: process.platform, runsAsRoot: process.getuid?.() === 0 }),
    ...(options.switches ?? []),
  ]
  const child = spawn(
    program,
    [
      ...switches,
      '--remote-debugging-pipe',
      ...(headless
        ? ['--headless=new', address(0, options.firstWindow)]
        : [`--app=${address(0, options.firstWindow)}`]),
    ],
    // A group of its own: Ctrl+C in a terminal reaches the application alone, which then ends the browser.
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], detached: true },
  )
  const lastWords = listen(child)
  const pipe = connectProtocolPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const closed = new Promise<void>(resolve => {
    child.on('exit', () => resolve())
    child.on('error', () => resolve())
  })

  /** Windows on their way, by the number in the address of their empty page. */
  const expected = new Map<number, (targetId: string) => void>()
  /** The pages that are ours. */
  const windows = new Map<string, OpenWindow>()
  let lastWindow = 0
  let hidden: Promise<ProtocolSession> | undefined

  pipe.on('Target.targetCreated', ({ targetInfo }) => meet(targetInfo))
  pipe.on('Target.targetInfoChanged', ({ targetInfo }) => meet(targetInfo))
  pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) =>
    windows.get(targetId)?.events.emit('crashed', status, errorCode),
  )
  pipe.on('Target.targetDestroyed', ({ targetId }) => {
    windows.get(targetId)?.closed()
    windows.delete(targetId)
  })

  let untouched: Promise<string> | undefined = arrival(0)
  const started = pipe.send('Target.setDiscoverTargets', { discover: true })
  await started.catch(() => {
    throw new Error(`The browser did not start: ${lastWords() || program}`)
  })

  function address(id: number, look: WindowLook = {}): string {
    const { title = '', backgroundColor = '' } = look
    return `${emptyPage}#${new URLSearchParams({ window: String(id), title, color: backgroundColor })}`
  }

  function arrival(id: number): Promise<string> {
    return new Promise(resolve => expected.set(id, resolve))
  }

  function meet({ type, url, targetId, openerId = '' }: Protocol.Target.TargetInfo) {
    if (type !== 'page' || !url || windows.has(targetId) || url.startsWith('devtools:')) return
    const id = url.startsWith(emptyPage)
      ? Number(new URLSearchParams(new URL(url).hash.slice(1)).get('window'))
      : -1
    const arrived = expected.get(id)
    expected.delete(id)
    // A window that the application didn't open: a page's pop-up, or a shortcut of the browser's own.
    if (!arrived) return void pipe.send('Target.closeTarget', { targetId }).catch(gone)
    // At once: the next event about it may be in the same message.
    windows.set(targetId, { closed: gone, events: new EventEmitter() })
    arrived(targetId)
  }

  async function openWindow(request: WindowRequest = {}): Promise<EngineWindow> {
    const first = untouched
    untouched = undefined
    const targetId = await (first ?? openAnother(request))
    let settle = () => {}
    const over = new Promise<void>(resolve => {
      settle = resolve
    })
    const entry: OpenWindow = { closed: settle, events: new EventEmitter() }
    windows.set(targetId, entry)
    void closed.then(settle)
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true })
    const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId })
    entry.page = pipe.session(sessionId)
    await place(windowId, bounds, request.bounds)
    return {
      targetId,
      windowId,
      page: entry.page,
      events: entry.events,
      closed: over,
      close: async () => {
        await pipe.send('Target.closeTarget', { targetId }).catch(gone)
        await over
      },
    }
  }

  async function openAnother(request: WindowRequest): Promise<string> {
    const id = ++lastWindow
    const arrived = arrival(id)
    const url = address(id, request)
    if (headless) {
      const { x: left, y: top, width, height } = request.bounds ?? {}
      await pipe.send('Target.createTarget', { url, newWindow: true, left, top, width, height })
      return arrived
    }
    // A page of ours opens it three times as fast, and at its place from the beginning.
    const opener = [...windows.values()].findLast(({ page }) => page)?.page
    if (opener) {
      void openFrom(opener, url, request.bounds)
      const quick = await Promise.race([arrived, sleep(BUSY_PAGE_MS)])
      if (quick) return quick
    }
    spawn(program!, [...switches, `--app=${url}`], { stdio: 'ignore' })
    return arrived
  }

  async function place(
    windowId: number,
    now: Protocol.Browser.Bounds,
    { x: left, y: top, width, height }: Partial<Rectangle> = {},
  ) {
    const wanted = { left, top, width, height }
    const differs = (Object.keys(wanted) as (keyof typeof wanted)[]).some(
      side => wanted[side] !== undefined && wanted[side] !== now[side],
    )
    if (!differs) return
    // The browser remembers the state in which its last window closed.
    if (now.windowState !== 'normal')
      await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: wanted })
  }

  return {
    headless,
    browser: pipe,
    session: pipe.session,
    openWindow,
    hiddenPage() {
      hidden ??= pipe
        .send('Target.createTarget', { url: 'about:blank', hidden: true })
        .then(({ targetId }) => pipe.send('Target.attachToTarget', { targetId, flatten: true }))
        .then(({ sessionId }) => pipe.session(sessionId))
      return hidden
    },
    closed,
    async quit() {
      void pipe.send('Browser.close').catch(gone)
      const ended = closed.then(() => true)
      if (await Promise.race([ended, sleep(QUIT_PATIENCE_MS)])) return
      endByForce(child)
      await closed
    },
  }
}

/** In a world of our own, where the page can't have replaced `open`. */
async function openFrom(page: ProtocolSession, url: string, bounds: Partial<Rectangle> = {}) {
  const features = Object.entries({
    left: bounds.x,
    top: bounds.y,
    width: bounds.width,
    height: bounds.height,
  })
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}=${value}`)
  try {
    const { frameTree } = await page.send('Page.getFrameTree')
    const { executionContextId } = await page.send('Page.createIsolatedWorld', {
      frameId: frameTree.frame.id,
    })
    await page.send('Runtime.evaluate', {
      contextId: executionContextId,
      expression: `void open(${JSON.stringify(url)}, '', ${JSON.stringify(['popup', 'noopener', ...features].join())})`,
      userGesture: true,
    })
  } catch {
    // The page closed or moved on meanwhile; the browser's own way follows.
  }
}

/** What the browser said last, for the report when it doesn't start. */
function listen(child: ChildProcess): () => string {
  let said = ''
  child.on('error', error => {
    said = error.message
  })
  child.stderr?.on('data', (chunk: Buffer) => {
    said = (said + chunk).slice(-500)
  })
  return () => said.trim()
}

function endByForce(child: ChildProcess) {
  try {
    if (process.platform === 'win32') child.kill()
    else process.kill(-child.pid!, 'SIGKILL')
  } catch {
    // It has just ended by itself.
  }
}

/** Calls that only fail when what they close has gone already. */
const gone = () => {}
