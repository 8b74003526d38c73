/** What a page tells its listeners and its window. */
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
  /** Whether the person has just pressed something in the page. Each press answers for one window. */
  afterPress: boolean
  /** The page goes on talking with it once a `WebContentsView` has been made of it. */
  popUp?: PopUp
}

/**
 * No page opens windows by itself. The handler may do something else with the address, and "allow" says that it has made
 * a view of the pop-up.
 */
export type WindowOpenHandler = (details: WindowOpenDetails) => { action: 'allow' | 'deny' }

export interface WebContentsEvents {
  'did-start-loading': []
  'did-stop-loading': []
  /** Only for the main frame, when it sets out for another document. */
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
  /** The person is asked for the name and password without which a server gives nothing. */
  login: []
  'context-menu': [event: ShellEvent, params: ContextMenuParams]
  'found-in-page': [event: ShellEvent, result: FoundInPage]
  'audio-state-changed': [details: { audible: boolean }]
  'console-message': [message: ConsoleMessage]
  'render-process-gone': [event: ShellEvent, details: RenderProcessGoneDetails]
  /** The page wants to be closed, as one can that was a pop-up. */
  close: []
  unresponsive: []
  responsive: []
  /** Its window shows the page now, or no longer: a view comes and goes. */
  shown: []
  hidden: []
  destroyed: []
}

/** What a window learns of its pages beside the events. */
export interface PageObserver {
  /** In which the page lies. */
  readonly window: DialogParent
  focused(frame: object, focused: boolean): void
  /** A command key for which the page had no use. */
  shortcut(stroke: KeyStroke): void
  painted?(): void
  resized?(size: Size): void
  /** The page is about to be destroyed. */
  closing?(): void
}
