/** What a page reports to its listeners and its window. */
import type { PopUp } from './browser/engineWindows'
import type { ConsoleMessage } from './consoleMessages'
import type { RenderProcessGoneDetails } from './crash'
import type { DialogParent } from './dialog/dialogWindow'
import type { ShellEvent } from './events'
import type { FoundInPage } from './findInPage'
import type { Size } from './geometry'
import type { KeyStroke } from './page/keyStroke'
import type { ContextMenuParams, KeyInput, MouseInput } from './page/notices'

export interface WindowOpenDetails {
  url: string
  frameName: string
  disposition: 'foreground-tab' | 'background-tab'
  referrer: { url: string }
  /** True if the person has just pressed something in the page. Each press counts for only one window. */
  afterPress: boolean
  /**
   * The pop-up, if there is one. If a `WebContentsView` is made of it, the page that opened it can still talk with it.
   */
  popUp?: PopUp
}

/**
 * Called when a page wants to open a window, because no page opens one by itself. The handler may do something else
 * with the address. It returns "allow" if it has made a view of the pop-up.
 */
export type WindowOpenHandler = (details: WindowOpenDetails) => { action: 'allow' | 'deny' }

export interface WebContentsEvents {
  'did-start-loading': []
  'did-stop-loading': []
  /** Emitted only for the main frame, when it begins to load another document. */
  'did-start-navigation': [details: { url: string; isMainFrame: true; isSameDocument: false }]
  'did-navigate-in-page': [event: ShellEvent, url: string, isMainFrame: boolean]
  'did-navigate': [event: ShellEvent, url: string]
  'dom-ready': []
  'did-finish-load': []
  'did-fail-load': [event: ShellEvent, code: number, description: string, url: string, isMainFrame: boolean]
  'will-navigate': [event: ShellEvent, url: string]
  'will-redirect': [event: ShellEvent, url: string]
  'page-title-updated': [event: ShellEvent, title: string]
  'update-target-url': [event: ShellEvent, url: string]
  'before-input-event': [event: ShellEvent, input: KeyInput]
  'before-mouse-event': [event: ShellEvent, input: MouseInput]
  'enter-html-full-screen': []
  'leave-html-full-screen': []
  /** A server demands a name and password, and the person is being asked for them. */
  login: []
  'context-menu': [event: ShellEvent, params: ContextMenuParams]
  'found-in-page': [event: ShellEvent, result: FoundInPage]
  'audio-state-changed': [details: { audible: boolean }]
  'console-message': [message: ConsoleMessage]
  'render-process-gone': [event: ShellEvent, details: RenderProcessGoneDetails]
  /** The page wants to be closed, as a page may that was opened as a pop-up. */
  close: []
  unresponsive: []
  responsive: []
  /** The window begins or ceases to show the page: views can be shown and hidden. */
  shown: []
  hidden: []
  destroyed: []
}

/** What a window is told of its pages, besides the events. */
export interface PageObserver {
  /** The window that contains the page. */
  readonly window: DialogParent
  focused(frame: object, focused: boolean): void
  /** The person pressed a key combination that the page hasn't used. */
  shortcut(stroke: KeyStroke): void
  painted?(): void
  resized?(size: Size): void
  /** The page is about to close. */
  closing?(): void
}
