/**
 * Windows and the pages in them, as the rest of the shell knows them. There are two kinds of windows, and only the two
 * files that make them know the difference. Hosted windows (hostedWindows.ts) hold their pages as views. Where the
 * browser can't do that, plain windows (plainWindows.ts) are one page each.
 */
import type { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { evaluate } from '../evaluate'
import type { ShellEvent } from '../events'
import type { Rectangle } from '../geometry'
import type { FirstRequest } from './popUps'
import type { ProtocolSession } from './protocolPipe'
import type { Target } from './targets'

export interface WindowLook {
  title?: string
  /** Any colour that a style sheet may name, including `light-dark(…)`. */
  backgroundColor?: string
}

export interface WindowRequest extends WindowLook {
  bounds?: Partial<Rectangle>
  /** The storage partition of the window's own page. Empty for the default partition. */
  partition?: string
}

export type OpenWindow = (request: WindowRequest) => Promise<EngineWindow>

export interface EngineWindow {
  /** The window's top document. The shell may draw in it, above everything else. */
  readonly page: ProtocolSession
  /** The browser that shows the window, and the window's number there, for `Browser.setWindowBounds` and its like. */
  readonly browser: ProtocolSession
  readonly windowId: number
  readonly events: EventEmitter<EngineWindowEvents>
  /** True if `closing` is emitted whenever the person closes the window. */
  readonly tellsOfClosing: boolean
  /** Settles when the window has closed, whoever closed it. */
  readonly closed: Promise<void>
  /**
   * Tells the window's own page that it is about to close: the page gets `pagehide`, once, and may ask for time with
   * the event's `waitUntil`.
   */
  farewell(): Farewell
  /** Closes the window after the farewell. */
  close(): Promise<void>
  setTitle(title: string): Promise<unknown>
  setBackground(color: string): Promise<unknown>
  /** Returns the page that fills the window. May be called only once. */
  ownPage(partition: string): Promise<EnginePage>
  /** Opens a further page in the window, hidden at first. It closes with the window. */
  openView(partition: string, popUp?: PopUp): Promise<EnginePage>
}

/**
 * A window that a page has opened and may still hold a reference to. It waits until it becomes a view or is discarded.
 */
export interface PopUp {
  /** Called by `openView` of the opener's window, with the opener's partition. */
  becomeView(id: string, partition: string): Promise<Target & { popUp: Beginning }>
  discard(): void
}

/** What has happened to a pop-up before it became a view. */
export interface Beginning {
  hasOpener: boolean
  /** The request that the pop-up was about to make. It still has to be made. */
  request?: FirstRequest
  /** True if the opener has closed the pop-up meanwhile. */
  isClosed: boolean
}

export interface EngineWindowEvents {
  /** The window's top document got or lost the focus. The pages in the window report their own focus. */
  focus: [focused: boolean]
  /** The window is about to close. A listener can prevent that, but only in hosted windows. */
  closing: [event: ShellEvent]
  /** The process of the window's top document has ended, and the window's pages with it. The window closes next. */
  lost: [status: string, exitCode: number]
}

/** A page of the browser. It begins empty. */
export interface EnginePage {
  readonly targetId: string
  readonly page: ProtocolSession
  /** The browser that runs the page, its profile folder, and the sessions of its other targets. */
  readonly browser: ProtocolSession
  readonly profileFolder: string
  session(id: string): ProtocolSession
  /** True if the page asks for a permission when it needs it. Otherwise the browser has to be told beforehand. */
  readonly asksForPermissions: boolean
  /** Set if another page has opened this one. */
  readonly popUp?: Beginning
  readonly events: EventEmitter<EnginePageEvents>
  readonly closed: Promise<void>
  close(): Promise<void>
  /** Moves the page within the window's content. */
  place(bounds: Rectangle): Promise<unknown>
  show(): Promise<unknown>
  hide(): Promise<unknown>
  focus(): Promise<unknown>
  /** Calls `send` such that the keys it sends reach this page and no other, or fails. */
  withKeyboard(send: () => Promise<unknown>): Promise<unknown>
  reload(ignoreCache: boolean): Promise<unknown>
  /** Zoom and mute hold only for the current document. */
  setZoom(factor: number): Promise<unknown>
  setMuted(muted: boolean): Promise<unknown>
  /** Returns a picture of what the page shows, even while nobody sees it: PNG, in base64. */
  capture(): Promise<string>
}

export interface EnginePageEvents {
  /** The page's process has ended. */
  crashed: [status: string, exitCode: number]
  /** The page wanted to open a new window. If `popUp` is missing, the page has got none. */
  'pop-up': [url: string, inBackground: boolean, popUp?: PopUp]
  /** The page wants to be closed, as a page may that was opened as a pop-up. */
  close: []
  permission: [name: string, origin: string, answer: (granted: boolean) => void]
  /** An `alert` or `confirm` that the browser doesn't show by itself. */
  dialog: [type: 'alert' | 'confirm', message: string, answer: (accepted: boolean) => void]
  audible: [audible: boolean]
}

/** Returns the end of an address that tells a window's first page its look. */
export const lookInAddress = ({ title = '', backgroundColor = '' }: WindowLook): string =>
  `&${new URLSearchParams({ title, color: backgroundColor })}`

/**
 * Waits until a new window has loaded the page with which all windows begin (shell/host). Before that, it has an empty
 * page.
 */
export async function firstDocument(page: ProtocolSession, closed: Promise<void>): Promise<void> {
  const isRead = () =>
    evaluate(page, `'host' in window && document.readyState !== 'loading'`).catch(() => false)
  let open = true
  void closed.then(() => {
    open = false
  })
  while (open && !(await isRead())) await sleep(4)
}

/** A closing page's last words. Neither promise fails or waits for a page that hangs. */
export interface Farewell {
  /** The page has handled the `pagehide` event. */
  heard: Promise<void>
  /** The work for which the page asked for time is done, too. */
  over: Promise<void>
}

/** How long a page's last requests need to get out. */
const SENDING_MS = 200
/** A page that hasn't handled `pagehide` by then is stuck in a script of its own. */
const STUCK_MS = 1500
const HEARING_MS = 2000
/** How long the whole farewell may take. A service has three seconds to acknowledge the end of a call. */
const FAREWELL_MS = 4500

const GOODBYE = `{
  const acts = []
  dispatchEvent(Object.assign(new PageTransitionEvent('pagehide'), { waitUntil: act => acts.push(act) }))
  globalThis.lastActs = Promise.allSettled(acts).then(() => {})
  0
}`

/**
 * Returns a function that lets a closing window's page finish. Otherwise the browser closes the page without notice,
 * though it may have text to save or a call to end.
 */
export function createFarewell(ownPage: () => ProtocolSession | undefined): () => Farewell {
  let said: Farewell | undefined
  return () => {
    said ??= sayFarewell(ownPage())
    return said
  }
}

function sayFarewell(page: ProtocolSession | undefined): Farewell {
  if (!page) return { heard: Promise.resolve(), over: Promise.resolve() }
  const stuck = setTimeout(() => page.send('Runtime.terminateExecution').catch(() => {}), STUCK_MS)
  const heard = evaluate(page, GOODBYE)
    // If the page was only slow, `terminateExecution` has ended our own script. Run it again.
    .catch(() => evaluate(page, GOODBYE))
    .finally(() => clearTimeout(stuck))
    .then(() => sleep(SENDING_MS))
  const over = heard.then(() => evaluate(page, 'lastActs'))
  return { heard: inTime(heard, HEARING_MS), over: inTime(over, FAREWELL_MS) }
}

const inTime = (work: Promise<unknown>, limitMs: number): Promise<void> =>
  Promise.race([work, sleep(limitMs, undefined, { ref: false })]).then(
    () => {},
    () => {},
  )

/** A busy page can't open a window for us. After this long, the browser is asked to open it. */
const BUSY_PAGE_MS = 700
/** If a window that a page has asked for isn't there by now, the browser refused it. */
const OPENING_MS = 5000

/**
 * Lets a page open a window: that is faster than the browser's own way, and the window is in the right place from the
 * beginning. Returns false if no window opened.
 */
export async function openFromPage(
  [page]: Iterable<ProtocolSession>,
  url: string,
  { x: left, y: top, width, height }: Partial<Rectangle>,
  arrived: Promise<unknown>,
): Promise<boolean> {
  if (!page) return false
  const bounds = Object.entries({ left, top, width, height }).filter(([, value]) => value !== undefined)
  const features = ['popup', 'noopener', ...bounds.map(([name, value]) => `${name}=${value}`)].join()
  // The script runs in a world of our own, where the page can't have replaced `open`. The page may have closed
  // meanwhile.
  const asked = evaluate(
    page,
    `void open(${JSON.stringify(url)}, '', ${JSON.stringify(features)})`,
    'windows',
  ).then(
    () => true,
    () => false,
  )
  const came = arrived.then(() => true)
  if (!(await Promise.race([came, asked, sleep(BUSY_PAGE_MS, false)]))) return false
  return Promise.race([came, sleep(OPENING_MS, false, { ref: false })])
}

export async function placeWindow(
  { browser, windowId }: Pick<EngineWindow, 'browser' | 'windowId'>,
  { x: left, y: top, width, height }: Partial<Rectangle>,
): Promise<void> {
  // The browser opens a window in the state in which the last one closed, such as maximized.
  const { bounds } = await browser.send('Browser.getWindowBounds', { windowId })
  if (bounds.windowState !== 'normal')
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
}
