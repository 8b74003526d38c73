/**
 * Windows and the pages in them, as the rest of the shell knows them. They come in two kinds, and only the two files
 * that make them know the difference: hosted windows (hostedWindows.ts) hold their pages as views; where the browser
 * can't do that, plain windows (plainWindows.ts) are one page each.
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
  /** Any colour that a style sheet may name, `light-dark(…)` as well. */
  backgroundColor?: string
}

export interface WindowRequest extends WindowLook {
  bounds?: Partial<Rectangle>
  /** The storage of the window's own page. Empty for the default one. */
  partition?: string
}

export type OpenWindow = (request: WindowRequest) => Promise<EngineWindow>

export interface EngineWindow {
  /** The window's top document. The shell may draw there, above everything else. */
  readonly page: ProtocolSession
  /** The browser that shows it, and the window's number there, for `Browser.setWindowBounds` and its like. */
  readonly browser: ProtocolSession
  readonly windowId: number
  readonly events: EventEmitter<EngineWindowEvents>
  /** Settles when the window has closed, whoever closed it. */
  readonly closed: Promise<void>
  /** Lets its own page say its last words: it hears `pagehide`, once, and may ask for time with the event's `waitUntil`. */
  farewell(): Farewell
  /** After the farewell. */
  close(): Promise<void>
  setTitle(title: string): Promise<unknown>
  setBackground(color: string): Promise<unknown>
  /** The page that fills the window. Asked for once. */
  ownPage(partition: string): Promise<EnginePage>
  /** A further page, hidden at first. It goes with the window. */
  openView(partition: string, popUp?: PopUp): Promise<EnginePage>
}

/** A window that a page has opened and holds on to. It waits, and has to become one or the other. */
export interface PopUp {
  /** For `openView` of its opener's window, with its opener's partition. */
  becomeView(id: string, partition: string): Promise<Target & { popUp: Beginning }>
  discard(): void
}

/** What has become of a pop-up before it was a view. */
export interface Beginning {
  hasOpener: boolean
  /** It was on its way with this, and still has to get there. */
  request?: FirstRequest
  /** Its opener has no use for it any more. */
  isClosed: boolean
}

export interface EngineWindowEvents {
  /** The top document itself got or lost the focus. Its pages tell their own. */
  focus: [focused: boolean]
  /** It is about to close. Prevented, it stays, but only where windows are hosted. */
  closing: [event: ShellEvent]
  /** Its top document's process has ended, and its pages with it. It closes next. */
  lost: [status: string, exitCode: number]
}

/** One page of the browser. It begins empty. */
export interface EnginePage {
  readonly targetId: string
  readonly page: ProtocolSession
  /** The browser that runs it, its folder, and the sessions of its other targets. */
  readonly browser: ProtocolSession
  readonly profileFolder: string
  session(id: string): ProtocolSession
  /** Whether it asks for a permission when it needs one. Otherwise the browser has to be told beforehand. */
  readonly asksForPermissions: boolean
  /** Another page has opened it. */
  readonly popUp?: Beginning
  readonly events: EventEmitter<EnginePageEvents>
  readonly closed: Promise<void>
  close(): Promise<void>
  /** Within the window's content. */
  place(bounds: Rectangle): Promise<unknown>
  show(): Promise<unknown>
  hide(): Promise<unknown>
  focus(): Promise<unknown>
  /** Sends keys so that they reach this page and no other, or fails. */
  withKeyboard(send: () => Promise<unknown>): Promise<unknown>
  reload(ignoreCache: boolean): Promise<unknown>
  /** These two hold for the document that is there. */
  setZoom(factor: number): Promise<unknown>
  setMuted(muted: boolean): Promise<unknown>
  /** A picture of what it shows, also while nobody sees it: PNG, in base64. */
  capture(): Promise<string>
}

export interface EnginePageEvents {
  /** The page's process has ended. */
  crashed: [status: string, exitCode: number]
  /** The page wanted a new window. Unless that comes with it, it has none. */
  'pop-up': [url: string, inBackground: boolean, popUp?: PopUp]
  /** The page wants to be closed, as one can that was a pop-up. */
  close: []
  permission: [name: string, origin: string, answer: (granted: boolean) => void]
  /** An `alert` or `confirm` that the browser doesn't show by itself. */
  dialog: [type: 'alert' | 'confirm', message: string, answer: (accepted: boolean) => void]
  audible: [audible: boolean]
}

/** How a window's first page is told its look, as the end of its address. */
export const lookInAddress = ({ title = '', backgroundColor = '' }: WindowLook): string =>
  `&${new URLSearchParams({ title, color: backgroundColor })}`

/** Waits until a new window has read the page that all begin with (shell/host). Before it, it has an empty one. */
export async function firstDocument(page: ProtocolSession, closed: Promise<void>): Promise<void> {
  const isRead = () =>
    evaluate(page, `'host' in window && document.readyState !== 'loading'`).catch(() => false)
  let open = true
  void closed.then(() => {
    open = false
  })
  while (open && !(await isRead())) await sleep(4)
}

/** Neither promise fails, nor waits for a page that hangs. */
export interface Farewell {
  /** The page has handed over what it had to. */
  heard: Promise<void>
  /** What it has asked time for is done, too. */
  over: Promise<void>
}

/** What a page sends as it goes needs a moment to get out. */
const SENDING_MS = 200
/** A page that hasn't listened by then is stuck in a script of its own. */
const STUCK_MS = 1500
const HEARING_MS = 2000
/** A service has three seconds to acknowledge the end of a call. */
const FAREWELL_MS = 4500

const GOODBYE = `{
  const acts = []
  dispatchEvent(Object.assign(new PageTransitionEvent('pagehide'), { waitUntil: act => acts.push(act) }))
  globalThis.lastActs = Promise.allSettled(acts).then(() => {})
  0
}`

/** The browser takes a closing window's page away without a word. It may have text to save or a call to end. */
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
    // On a page that was only slow, it has ended ours.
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

/** A page that is busy can't open a window for us; after this long the browser's own way is taken. */
const BUSY_PAGE_MS = 700
/** A window that a page has asked for and that isn't there by now was refused. */
const OPENING_MS = 5000

/** A page opens a window faster than the browser does, and at its place from the beginning. False when none did. */
export async function openFromPage(
  [page]: Iterable<ProtocolSession>,
  url: string,
  { x: left, y: top, width, height }: Partial<Rectangle>,
  arrived: Promise<unknown>,
): Promise<boolean> {
  if (!page) return false
  const place = Object.entries({ left, top, width, height }).filter(([, value]) => value !== undefined)
  const features = ['popup', 'noopener', ...place.map(([name, value]) => `${name}=${value}`)].join()
  // In a world of our own, where the page can't have replaced `open`. It may have closed meanwhile.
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
  // The browser remembers the state in which its last window closed.
  const { bounds } = await browser.send('Browser.getWindowBounds', { windowId })
  if (bounds.windowState !== 'normal')
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
}
