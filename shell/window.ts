/**
 * The application's windows. A `BrowserWindow` can be used at once; what is asked of it is done when the real window
 * has opened.
 */
import { EventEmitter } from 'node:events'
import { app, lastWindowClosed } from './app'
import { noteAttention } from './attendedPoll'
import type { Farewell } from './browser/engineWindows'
import { centred, keepInFront } from './childWindow'
import { goneDetails, type RenderProcessGoneDetails } from './crash'
import { ShellEvent } from './events'
import type { Rectangle, Size } from './geometry'
import { pressInApplicationMenu } from './menu'
import { offerTextMenu } from './menu/textMenu'
import { openWindows } from './openWindows'
import type { WebPreferences } from './pageScripts'
import { screen } from './screen'
import { runningEngine } from './startEngine'
import { sessionOf, WebContents } from './webContents'
import type { PageObserver } from './webContentsEvents'
import { ContentView } from './webContentsView'
import { type Native, type PlaceEvent, WindowPlace } from './windowPlace'
import { provideSurface } from './windowSurface'

export interface BrowserWindowOptions {
  /** By default the window is centred. */
  x?: number
  y?: number
  width?: number
  height?: number
  minWidth?: number
  minHeight?: number
  title?: string
  /**
   * The colour that the window shows until its page is there, and behind a page without a background of its own:
   * "#rrggbb".
   */
  backgroundColor?: string
  /** If false, the window is minimized until it is shown. */
  show?: boolean
  /** The window opens over this one, stays in front of it and closes with it. So every child is modal. */
  parent?: BrowserWindow
  modal?: true
  /** These two have no effect. They hold only in a hidden copy of the application, where no window shows. */
  skipTaskbar?: true
  paintWhenInitiallyHidden?: true
  webPreferences?: WebPreferences
}

type WindowEvents = Record<PlaceEvent, []> & {
  'ready-to-show': []
  show: []
  hide: []
  focus: []
  blur: []
  /**
   * The window is about to close. A listener can prevent that; if the person closes the window, only if the browser
   * hosts its page.
   */
  close: [event: ShellEvent]
  /** The browser has lost the window and its page. `closed` comes next. */
  lost: [event: ShellEvent, details: RenderProcessGoneDetails]
  closed: []
  unresponsive: []
  responsive: []
  /** If a listener prevents this, the window keeps its title. */
  'page-title-updated': [event: ShellEvent, title: string]
}

/** How long no page may have the focus while it moves from one page of a window to another. */
const FOCUS_GAP_MS = 50

let lastId = 0

export class BrowserWindow extends EventEmitter<WindowEvents> {
  static getAllWindows = (): BrowserWindow[] => [...openWindows]
  static fromId = (id: number): BrowserWindow | null => find(window => window.id === id)
  static getFocusedWindow = (): BrowserWindow | null => find(window => window.isFocused())

  readonly id = ++lastId
  readonly webContents: WebContents
  readonly contentView: ContentView
  readonly #native: Promise<Native>
  readonly #place: WindowPlace
  /** What has the focus: a frame of one of the window's pages, or the window itself for its top document. */
  #focusHolder: object | undefined
  #contentSize: Size
  #title: string
  #backgroundColor: string | undefined
  #visible = false
  #focused = false
  #painted = false
  #closing = false
  #tellsOfClosing = false
  /** It vanished without anybody having closed it. */
  #wasTaken = false
  #destroyed = false

  constructor(options: BrowserWindowOptions) {
    super()
    const { x, y, width = 800, height = 600, minWidth = 0, minHeight = 0, webPreferences = {} } = options
    const bounds = {
      ...centred({ width, height }, options.parent?.getBounds() ?? screen.getPrimaryDisplay().workArea),
      ...(x !== undefined && { x }),
      ...(y !== undefined && { y }),
    }
    this.#title = options.title ?? app.getName()
    const { partition } = sessionOf(webPreferences)
    this.#contentSize = { width, height }
    this.#native = this.#open(bounds, partition, options)
    this.#place = new WindowPlace(this.#native, bounds, { width: minWidth, height: minHeight }, event =>
      this.emit(event),
    )
    const window = this.#native.then(({ window }) => window)
    const page = window.then(window => window.ownPage(partition))
    const observer: PageObserver = {
      window: this,
      focused: (frame, focused) => this.#focusMoved(frame, focused),
      shortcut: stroke => pressInApplicationMenu(stroke, this),
    }
    provideSurface(this, async () => (await window).page)
    this.contentView = new ContentView(window, observer)
    this.webContents = new WebContents(page, webPreferences, {
      ...observer,
      painted: () => this.#firstPainted(),
      resized: size => this.#resized(size),
      closing: () => {
        this.#wasTaken = this.#tellsOfClosing && !this.#closing
        this.#closing = true
      },
    })
    if (options.backgroundColor) this.setBackgroundColor(options.backgroundColor)
    // Until there is a document, the page stays hidden, so that the window's own colour shows and not an empty page's
    // white.
    const show = () => this.#act(async () => (await page).show())
    this.webContents.once('did-navigate', show).once('did-fail-load', show)
    this.webContents.on('destroyed', () => this.#over())
    this.webContents.on('did-navigate', () => this.#nameUntitled())
    this.webContents.on('page-title-updated', (event, title) => this.#follow(event, title))
    this.webContents.on('context-menu', (_event, params) => offerTextMenu(this, params))
    this.webContents.on('unresponsive', () => this.emit('unresponsive'))
    this.webContents.on('responsive', () => this.emit('responsive'))
    openWindows.add(this)
    app.emit('browser-window-created', new ShellEvent(), this)
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url)
  }
  loadFile(path: string): Promise<void> {
    return this.webContents.loadFile(path)
  }

  getTitle(): string {
    return this.#title
  }
  setTitle(title: string): void {
    this.#title = title
    this.#act(({ window }) => window.setTitle(title))
  }

  getBackgroundColor(): string | undefined {
    return this.#backgroundColor
  }
  setBackgroundColor(color: string): void {
    this.webContents.setBackgroundColor(color)
    this.#backgroundColor = color
    this.#act(({ window }) => window.setBackground(color))
  }

  /** Returns the window's size without its frame and title bar, once its page is there. */
  getContentSize(): [width: number, height: number] {
    return [this.#contentSize.width, this.#contentSize.height]
  }
  getBounds(): Rectangle {
    return this.#place.bounds
  }
  getNormalBounds(): Rectangle {
    return this.#place.normalBounds
  }
  setBounds(bounds: Partial<Rectangle>): void {
    this.#place.move(bounds)
  }
  setSize(width: number, height: number): void {
    this.setBounds({ width, height })
  }
  center(): void {
    const bounds = this.getBounds()
    this.setBounds(centred(bounds, screen.getDisplayMatching(bounds).workArea))
  }

  isMaximized(): boolean {
    return this.#place.state === 'maximized'
  }
  isMinimized(): boolean {
    return this.#place.state === 'minimized'
  }
  isFullScreen(): boolean {
    return this.#place.state === 'fullscreen'
  }
  maximize(): void {
    this.#place.enter('maximized')
  }
  minimize(): void {
    this.#place.enter('minimized')
  }
  setFullScreen(on: boolean): void {
    this.#place.enter(on ? 'fullscreen' : 'normal')
  }
  unmaximize(): void {
    if (this.isMaximized()) this.#place.enter('normal')
  }
  restore(): void {
    if (this.isMinimized()) this.#place.enter('normal')
  }

  isVisible(): boolean {
    return this.#visible
  }
  isFocused(): boolean {
    return this.#focused
  }
  isDestroyed(): boolean {
    return this.#destroyed
  }
  /** True once nothing prevents the window from closing. It may still show for a moment, while its page finishes. */
  isClosing(): boolean {
    return this.#closing
  }

  show(): void {
    this.showInactive()
    this.focus()
  }
  showInactive(): void {
    this.restore()
    this.#shown(true)
  }
  hide(): void {
    this.minimize()
    this.#shown(false)
  }
  focus(): void {
    this.#act(({ window }) => window.page.send('Page.bringToFront'))
  }
  moveTop(): void {
    this.focus()
  }

  /**
   * To be called before a quit stops what the page may still need: the page gets `pagehide` now, and not again when it
   * closes.
   */
  farewell(): Farewell {
    // If this fails, the window never opened or has closed.
    const part = (name: keyof Farewell) =>
      this.#native.then(({ window }) => window.farewell()[name]).catch(() => {})
    return { heard: part('heard'), over: part('over') }
  }
  close(): void {
    if (this.#mayClose()) this.destroy()
  }
  /** Closes the window without asking the listeners of `close`. */
  destroy(): void {
    this.#closing = true
    this.#act(({ window }) => window.close())
  }

  async #open(
    bounds: Rectangle,
    partition: string,
    { backgroundColor, parent, show = true }: BrowserWindowOptions,
  ): Promise<Native> {
    const engine = await runningEngine()
    const window = await engine.openWindow({ title: this.#title, backgroundColor, bounds, partition })
    this.#tellsOfClosing = window.tellsOfClosing
    window.events.on('focus', focused => this.#focusMoved(this, focused))
    window.events.on('closing', event => this.#mayClose(event))
    window.events.on('lost', (...how) => this.emit('lost', new ShellEvent(), goneDetails(...how)))
    if (parent) keepInFront(window, parent)
    if (show) this.#shown(!engine.headless)
    else if (!engine.headless) this.minimize()
    return { engine, window }
  }

  #act(act: (native: Native) => unknown) {
    // If this fails, the window has closed meanwhile.
    void this.#native.then(act).catch(() => {})
  }

  #shown(visible: boolean) {
    if (visible === this.#visible) return
    this.#visible = visible
    this.webContents.setShown(visible)
    this.emit(visible ? 'show' : 'hide')
  }

  #firstPainted() {
    if (this.#painted) return
    this.#painted = true
    this.emit('ready-to-show')
  }

  #resized(size: Size) {
    if (size.width === this.#contentSize.width && size.height === this.#contentSize.height) return
    this.#contentSize = size
    // The code that arranges views needs the event at once, and the new size with it.
    void this.#place.refresh().then(events => events.includes('resize') || this.emit('resize'))
  }

  #focusMoved(holder: object, focused: boolean) {
    // Each frame reports its own focus, so the report of the new one may come before that of the old one.
    if (!focused && holder !== this.#focusHolder) return
    this.#focusHolder = focused ? holder : undefined
    if (focused) this.#tellFocus()
    else setTimeout(() => this.#tellFocus(), FOCUS_GAP_MS).unref()
  }

  #tellFocus() {
    const focused = this.#focusHolder !== undefined
    if (focused === this.#focused || this.#destroyed) return
    this.#focused = focused
    noteAttention()
    this.emit(focused ? 'focus' : 'blur')
  }

  /**
   * Gives a page without a title the window's name. Otherwise the browser would show the page's address as a plain
   * window's title.
   */
  #nameUntitled() {
    const name = `document.title ||= ${JSON.stringify(this.#title)}`
    const parsed = `document.addEventListener('readystatechange', () => { ${name} }, { once: true })`
    this.webContents
      .executeJavaScript(`if (document.readyState === 'loading') ${parsed}; else ${name}`)
      .catch(() => {})
  }

  #follow(event: ShellEvent, title: string) {
    if (title === this.#title) return
    this.emit('page-title-updated', event, title)
    this.setTitle(event.defaultPrevented ? this.#title : title)
  }

  #mayClose(event = new ShellEvent()): boolean {
    if (this.#closing) return true
    this.emit('close', event)
    this.#closing = !event.defaultPrevented
    return this.#closing
  }

  #over() {
    this.#destroyed = true
    this.#visible = false
    this.#focused = false
    openWindows.delete(this)
    this.emit('closed')
    if (openWindows.size === 0) lastWindowClosed(this.#wasTaken)
  }
}

const find = (test: (window: BrowserWindow) => boolean): BrowserWindow | null =>
  [...openWindows].find(test) ?? null
