/** The page of a window or view: what it loads, where it goes, what is sent to it and how it ends. */
import { EventEmitter } from 'node:events'
import { app } from './app'
import { noteAttention } from './attendedPoll'
import type { EnginePage, PopUp } from './browser/engineWindows'
import type { ProtocolSession } from './browser/protocolPipe'
import { followConsole } from './consoleMessages'
import { allowLine } from './contentPolicy'
import { goneDetails } from './crash'
import { askForPage } from './dialog/pageQuestion'
import { askForSignIn } from './dialog/signInQuestion'
import { noteTyping } from './dialog/typing'
import { watchDownloads } from './downloads'
import { answerOf, evaluate } from './evaluate'
import { ShellEvent } from './events'
import { servePage } from './fileServer'
import { type FindOptions, findInPage } from './findInPage'
import { followForeignFrames } from './foreignFrames'
import { Frames, type WebFrameMain } from './frames'
import { type InputEvent, sendInput } from './input'
import { deliver } from './ipc'
import { type MessageServer, messageServer, type PageLine } from './messageServer'
import { type NativeImage, nativeImage } from './nativeImage'
import { followNavigation, type LoadOptions, type Navigation, type NavigationObserver } from './navigation'
import { withoutAbsent } from './page/messages'
import type { Notice } from './page/notices'
import { PageProcesses } from './pageProcesses'
import {
  APPLICATION_WORLD,
  applicationScripts,
  injectScripts,
  NOTIFICATIONS_ANSWERED,
  NOTIFY,
  notificationQuestion,
  type PageScript,
  shellScript,
  type WebPreferences,
  withoutCalls,
} from './pageScripts'
import { parseColor } from './parseColor'
import { pathOfFile } from './pathOfFile'
import {
  askForNotifications,
  askPermission,
  decidePermissions,
  keepLoopbackAccess,
  offerNotifications,
} from './permissions'
import type { PrintToPDFOptions } from './printToPdf'
import { runReadOnly } from './readOnlyScript'
import { watchRequests } from './requests'
import { watchResponsiveness } from './responsiveness'
import { notePointer } from './screen'
import { type Session, session } from './session'
import { beforeReady } from './startEngine'
import type { PageObserver, WebContentsEvents, WindowOpenHandler } from './webContentsEvents'

interface Opened extends EnginePage {
  navigation: Navigation
}

/** How long after a press the page may act on it. Browsers allow it as long. */
const PRESS_LASTS_MS = 5000

const all = new Map<number, WebContents>()
let lastId = 0
let browserAgent = ''

beforeReady(async ({ userAgent }) => {
  browserAgent = userAgent
})

export const sessionOf = (preferences: WebPreferences): Session =>
  preferences.session ?? session.fromPartition(preferences.partition ?? '')

export class WebContents extends EventEmitter<WebContentsEvents> {
  /** Unique while the application runs. */
  readonly id = ++lastId
  readonly session: Session
  readonly #opened: Promise<Opened>
  readonly #observer: PageObserver
  readonly #preferences: WebPreferences
  readonly #frames = new Frames()
  readonly #processes = new PageProcesses()
  #navigation: Navigation | undefined
  #foreignFrames: ReadonlySet<string> = new Set()
  /** The line to the main frame's document. */
  #line: PageLine | undefined
  #input: Promise<unknown> = Promise.resolve()
  #title = ''
  #userAgent: string | undefined
  #zoom = 1
  #muted = false
  #loading = false
  #crashed = false
  #destroyed = false
  #shown = false
  #pressedAt = Number.NEGATIVE_INFINITY
  #openHandler: WindowOpenHandler = () => ({ action: 'deny' })

  readonly navigationHistory = {
    canGoBack: (): boolean => this.#navigation?.canStep(-1) ?? false,
    canGoForward: (): boolean => this.#navigation?.canStep(1) ?? false,
    goBack: (): void => this.#act(({ navigation }) => navigation.step(-1)),
    goForward: (): void => this.#act(({ navigation }) => navigation.step(1)),
  }

  constructor(page: Promise<EnginePage>, preferences: WebPreferences, observer: PageObserver) {
    super()
    // Everything that works in a page listens for its end, and there may be dozens of such listeners at once.
    this.setMaxListeners(0)
    this.session = sessionOf(preferences)
    this.#observer = observer
    this.#preferences = preferences
    this.#opened = this.#open(page, applicationScripts(preferences))
    // If its window is lost meanwhile, the page ends first, and the window tells of that before it closes.
    this.#opened.catch(async () => {
      await page.then(({ closed }) => closed).catch(() => {})
      this.#destroy()
    })
    all.set(this.id, this)
    app.emit('web-contents-created', new ShellEvent(), this)
  }

  get isShown(): boolean {
    return this.#shown
  }
  /** To be called by the code that shows or hides the page in its window. */
  setShown(shown: boolean): void {
    if (shown === this.#shown) return
    this.#shown = shown
    this.emit(shown ? 'shown' : 'hidden')
  }

  /** Whether the person has just pressed something in the page. Each press counts only for the first call. */
  takePress(): boolean {
    const isRecent = performance.now() - this.#pressedAt < PRESS_LASTS_MS
    this.#pressedAt = Number.NEGATIVE_INFINITY
    return isRecent
  }

  get mainFrame(): WebFrameMain {
    return this.#frames.main
  }

  getURL(): string {
    return this.mainFrame.url
  }

  getTitle(): string {
    return this.#title
  }

  /** 0 if the id isn't known, or if the page has no process. */
  getOSProcessId(): number {
    return this.#processes.main
  }
  /** Returns the process ids of all frames, including the main one. */
  getFrameProcessIds(): number[] {
    return this.#processes.all
  }

  isCrashed(): boolean {
    return this.#crashed
  }

  isLoading(): boolean {
    return this.#loading
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  /** Settles when the page has loaded, or fails if it can't be loaded. */
  loadURL(url: string, options?: LoadOptions): Promise<void> {
    const loaded = this.#opened.then(({ navigation }) => navigation.go(url, options))
    // Many callers ignore the promise and listen to the events instead.
    loaded.catch(() => {})
    return loaded
  }

  /** Loads a file. Its folder is then served as the application's files. */
  loadFile(path: string): Promise<void> {
    return this.loadURL(servePage(path))
  }

  reload(): void {
    this.#act(({ navigation }) => navigation.reload({ ignoreCache: false }))
  }

  reloadIgnoringCache(): void {
    this.#act(({ navigation }) => navigation.reload({ ignoreCache: true }))
  }

  stop(): void {
    this.#act(({ page }) => page.send('Page.stopLoading'))
  }

  /** Closes a view's page, or the window if this is the window's own page. */
  close(): void {
    this.#act(({ close }) => close())
  }

  /** Settles when the page has the keyboard. Never fails. */
  async focus(): Promise<void> {
    await this.#opened.then(({ focus }) => focus()).catch(() => {})
  }

  /** What was typed since one of the `leavingKeys`, with Enter as a line's end. Nothing of a page that has gone. */
  async takeTypedAhead(): Promise<string> {
    return this.#opened
      .then(({ page }) => evaluate(page, 'takeTypedAhead()', APPLICATION_WORLD))
      .then(String, () => '')
  }

  /** Sends a message to the main frame's current document. */
  send(channel: string, ...args: unknown[]): void {
    if (this.#destroyed) throw new Error('Object has been destroyed')
    this.#line?.post(['push', channel, withoutAbsent(args)])
  }

  /** Runs code among the page's own scripts. Returns the code's result, after waiting for a promise. */
  // biome-ignore lint/suspicious/noExplicitAny: whatever the code answers
  async executeJavaScript(code: string, userGesture = false): Promise<any> {
    if (userGesture) this.#pressedAt = performance.now()
    return answerOf((await this.#opened).page, { expression: code, userGesture })
  }

  /** Runs code that may only read, and returns its text, or null if it would do more. */
  async readWithJavaScript(code: string, { amongPageScripts = false } = {}): Promise<string | null> {
    return runReadOnly((await this.#opened).page, code, amongPageScripts)
  }

  async printToPDF(options: PrintToPDFOptions): Promise<Buffer> {
    const [{ page }, { printToPdf }] = await Promise.all([this.#opened, import('./printToPdf')])
    return printToPdf(page, options)
  }

  /** Runs code in a world of its own, where it shares the page's elements but none of its objects. */
  async executeJavaScriptInIsolatedWorld(worldId: number, [{ code }]: [{ code: string }]): Promise<unknown> {
    return evaluate((await this.#opened).page, code, `world ${worldId}`)
  }

  /** Sends events in the order of the calls, and only to this page. Fails if the page can't get the keyboard. */
  sendInputEvent(event: InputEvent): Promise<unknown> {
    const sent = this.#input.then(async () => sendInput(await this.#opened, event))
    this.#input = sent.catch(() => {})
    return sent
  }

  /** Inserts text into the field that has the focus within this page, even if the window's focus is elsewhere. */
  async insertText(text: string): Promise<void> {
    await this.#input
    const inserted = await this.#run(`document.execCommand('insertText', false, ${JSON.stringify(text)})`)
    if (!inserted) throw new Error('No field of the page has the focus.')
  }

  findInPage(text: string, options: FindOptions = {}): void {
    this.#act(async ({ page }) =>
      this.emit('found-in-page', new ShellEvent(), await findInPage(page, text, options)),
    )
  }

  stopFindInPage(_action: 'clearSelection'): void {
    this.#act(() => this.#run('getSelection().removeAllRanges()'))
  }

  print(): void {
    this.#act(() => this.#run('print()'))
  }

  /** Returns a picture of the page, even while nobody sees it. */
  async capturePage(): Promise<NativeImage> {
    const { page, capture } = await this.#opened
    await this.#keepAwake(page, true)
    try {
      return nativeImage.createFromBuffer(Buffer.from(await capture(), 'base64'))
    } finally {
      await this.#keepAwake(page, false)
    }
  }

  getZoomFactor(): number {
    return this.#zoom
  }
  setZoomFactor(factor: number): void {
    this.#zoom = factor
    this.#act(({ setZoom }) => setZoom(factor))
  }

  setAudioMuted(muted: boolean): void {
    this.#muted = muted
    this.#act(({ setMuted }) => setMuted(muted))
  }

  getUserAgent(): string {
    return this.#userAgent ?? browserAgent
  }
  setUserAgent(userAgent: string): void {
    this.#userAgent = userAgent
    this.#act(({ page }) => page.send('Emulation.setUserAgentOverride', { userAgent }))
  }

  /** Sets the colour behind a page without a background of its own: "#rrggbb". */
  setBackgroundColor(color: string): void {
    const rgb = parseColor(color)
    this.#act(({ page }) => page.send('Emulation.setDefaultBackgroundColorOverride', { color: rgb }))
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.#openHandler = handler
  }

  openDevTools(): void {
    this.#act(({ browser, targetId }) => browser.send('Target.openDevTools', { targetId }))
  }

  /** True for the application's own page, false for a site in a tab or a window of its own. */
  get #isApplication(): boolean {
    return Boolean(this.#preferences.preload) && this.session === session.defaultSession
  }

  /** True for a site in a hosted view. All other pages are told in advance what they may do. */
  #asksForItself = ({ asksForPermissions }: EnginePage) => asksForPermissions && !this.#isApplication

  async #open(opening: Promise<EnginePage>, scripts: (server: string) => PageScript[]): Promise<Opened> {
    const [server, opened] = await Promise.all([messageServer(), opening])
    const { page } = opened
    const navigation = this.#followPage(opened, server)
    const everywhere = [shellScript(this.#preferences), ...(this.#isApplication ? [withoutCalls] : [])]
    this.#navigation = navigation
    this.#foreignFrames = followForeignFrames(opened, (frame, info) => {
      this.#processes.followForeign(frame)
      // Foreign frames have no line to us, and report nothing about the page as a whole.
      frame.on('Runtime.bindingCalled', ({ payload }) => this.#noticed(JSON.parse(payload), info))
      return Promise.all([
        watchRequests(frame, opened.targetId, navigation.rules),
        injectScripts(frame, everywhere),
      ])
    })
    await Promise.all([
      injectScripts(page, [
        ...everywhere,
        ...(this.#asksForItself(opened) ? [notificationQuestion] : []),
        ...scripts(server.address),
      ]),
      page.send('Log.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      this.#keepAwake(page, false),
      this.session.admit(page, opened.closed),
      watchDownloads(opened, frame =>
        [...all.values()].find(other => other.#frames.has(frame) || other.#foreignFrames.has(frame)),
      ),
    ])
    if (opened.popUp?.isClosed) this.emit('close')
    return { ...opened, navigation }
  }

  #followPage(opened: EnginePage, server: MessageServer): Navigation {
    const { page, targetId, events, closed } = opened
    this.#frames.follow(page, targetId)
    this.#processes.follow(page)
    const navigation = followNavigation(opened, this.#navigationObserver(opened, server))
    followConsole(page, message => this.emit('console-message', message))
    page.on('Runtime.bindingCalled', ({ name, payload, executionContextId: context }) => {
      const frame = this.#frames.ofContext(context)
      if (name !== NOTIFY || !frame) return
      const notice = JSON.parse(payload) as Notice
      if (notice[0] === 'hello') this.#connect(notice[1], notice[2], frame, { page, server, context })
      else this.#noticed(notice, frame)
    })
    // A page can't ask the person before it closes.
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload')
        void page.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {})
    })
    events.on('pop-up', (...wanted) => this.#askedToOpen('', this.mainFrame, ...wanted))
    events.on('close', () => this.emit('close'))
    events.on('permission', (...request) => askPermission(this, ...request))
    events.on('dialog', async (type, text, answer) => {
      const over = new AbortController()
      const stopWatching = page.on('Page.javascriptDialogClosed', () => over.abort())
      answer(await askForPage(this, this.#observer.window, { type, text, over: over.signal }))
      stopWatching()
    })
    events.on('audible', audible => {
      this.emit('audio-state-changed', { audible })
    })
    events.on('crashed', (status, exitCode) => {
      this.#crashed = true
      this.#processes.forget()
      navigation.broken()
      this.emit('render-process-gone', new ShellEvent(), goneDetails(status, exitCode))
    })
    const stopWatching = watchResponsiveness(page, responsive =>
      this.emit(responsive ? 'responsive' : 'unresponsive'),
    )
    void closed.then(() => {
      stopWatching()
      this.#observer.closing?.()
      this.#destroy()
    })
    return navigation
  }

  #navigationObserver(opened: EnginePage, { address }: MessageServer): NavigationObserver {
    const { rules } = this.session
    const webContentsId = this.id
    const hasScript = Boolean(this.#preferences.preload)
    const asksForItself = this.#asksForItself(opened)
    return {
      mayGo: (url, redirected) => this.#mayGo(url, redirected ? 'will-redirect' : 'will-navigate'),
      judge: rules.beforeRequest ? request => this.session.judge({ ...request, webContentsId }) : undefined,
      headersFor: async (url, statusCode, responseHeaders) => {
        if (asksForItself) await offerNotifications(this, url, opened.browser)
        const headers = await this.session.headersFor({ webContentsId, url, statusCode, responseHeaders })
        return hasScript ? allowLine(headers, address) : headers
      },
      replacing: url => keepLoopbackAccess(url, opened.browser),
      signIn: question => askForSignIn(this, this.#observer.window, question),
      showsPictures: this.#isApplication,
      leaving: url => this.emit('did-start-navigation', { url, isMainFrame: true, isSameDocument: false }),
      movedWithin: url => this.emit('did-navigate-in-page', new ShellEvent(), url, true),
      started: () => {
        this.#loading = true
        this.emit('did-start-loading')
      },
      replaced: () => {
        this.#line?.close()
        this.#line = undefined
        this.#title = ''
        this.#crashed = false
        if (!asksForItself) decidePermissions(this, opened.browser)
      },
      arrived: url => this.emit('did-navigate', new ShellEvent(), url),
      parsed: () => {
        if (this.#zoom !== 1) this.setZoomFactor(this.#zoom)
        if (this.#muted) this.setAudioMuted(true)
        this.emit('dom-ready')
      },
      loaded: () => this.emit('did-finish-load'),
      failed: ([code, description], url) =>
        this.emit('did-fail-load', new ShellEvent(), code, description, url, true),
      stopped: () => {
        this.#loading = false
        this.emit('did-stop-loading')
      },
      painted: () => this.#observer.painted?.(),
    }
  }

  #act(act: (opened: Opened) => unknown) {
    // If this fails, the window never opened or has closed.
    void this.#opened.then(opened => !this.#destroyed && act(opened)).catch(() => {})
  }

  async #run(code: string): Promise<unknown> {
    return evaluate((await this.#opened).page, code, 'shell')
  }

  /** If the page believes that it has the focus, its timers and painting keep running. */
  #keepAwake(page: ProtocolSession, needed: boolean): Promise<unknown> {
    const enabled = needed || this.#preferences.backgroundThrottling === false
    return page.send('Emulation.setFocusEmulationEnabled', { enabled })
  }

  #mayGo(url: string, event: 'will-navigate' | 'will-redirect'): boolean {
    const asked = new ShellEvent()
    this.emit(event, asked, url)
    return !asked.defaultPrevented
  }

  #noticed(notice: Notice, frame: { url: string } = this.mainFrame) {
    const event = new ShellEvent()
    switch (notice[0]) {
      case 'focus':
        return this.#observer.focused(frame, notice[1])
      case 'title':
        this.#title = notice[1]
        return void this.emit('page-title-updated', event, notice[1])
      case 'size':
        return this.#observer.resized?.({
          width: Math.round(notice[1] * this.#zoom),
          height: Math.round(notice[2] * this.#zoom),
        })
      case 'hover':
        return void this.emit('update-target-url', event, notice[1])
      case 'menu':
        return void this.emit('context-menu', event, notice[1])
      case 'key':
        return void this.emit('before-input-event', event, notice[1])
      case 'mouse':
        return void this.emit('before-mouse-event', event, notice[1])
      case 'full-screen':
        return void this.emit(notice[1] ? 'enter-html-full-screen' : 'leave-html-full-screen')
      case 'shortcut':
        return this.#observer.shortcut(notice[1])
      case 'pointer':
        // In a site's page, the pointer may be an agent's.
        if (this.#preferences.preload) notePointer(notice[1])
        return noteAttention()
      case 'press':
        this.#pressedAt = performance.now()
        return
      case 'typing':
        noteAttention()
        return noteTyping()
      case 'notifications':
        return this.#act(async ({ browser }) => {
          await askForNotifications(this, browser)
          await this.#run(`dispatchEvent(new Event('${NOTIFICATIONS_ANSWERED}'))`)
        })
      case 'open':
        return this.#askedToOpen(notice[2], frame, notice[1], notice[3])
      case 'navigate':
        // Only the application knows whether another program, or a page of its own, handles such an address.
        return void this.#mayGo(notice[1], 'will-navigate')
    }
  }

  #askedToOpen(
    frameName: string,
    { url: referrer }: { url: string },
    url: string,
    inBackground: boolean,
    popUp?: PopUp,
  ) {
    const { action } = this.#openHandler({
      url,
      frameName,
      disposition: inBackground ? 'background-tab' : 'foreground-tab',
      referrer: { url: referrer },
      afterPress: this.takePress(),
      popUp,
    })
    if (action === 'deny') popUp?.discard()
  }

  #connect(word: string, origin: string, frame: WebFrameMain, { page, context, server }: Document) {
    const line = server.expectLine(word, origin, message => {
      if (frame.isDestroyed() || this.#destroyed) return
      if (message[0] !== 'path') return void deliver(message, { sender: this, senderFrame: frame }, line)
      const [, file, id] = message
      pathOfFile(page, context, file).then(
        path => line.post(['done', id, path]),
        error => line.post(['failed', id, error.message]),
      )
    })
    if (frame === this.mainFrame) this.#line = line
  }

  #destroy() {
    if (this.#destroyed) return
    this.#destroyed = true
    this.#frames.destroy()
    this.#line?.close()
    this.#observer.focused(this.mainFrame, false)
    all.delete(this.id)
    this.emit('destroyed')
  }
}

export const webContents = {
  getAllWebContents: (): WebContents[] => [...all.values()],
  fromId: (id: number): WebContents | undefined => all.get(id),
}

/** The world of our script in a document. */
interface Document {
  page: ProtocolSession
  context: number
  server: MessageServer
}
