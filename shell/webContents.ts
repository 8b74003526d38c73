/** The page of one window: what it loads, where it goes, what it is told and what becomes of it. */
import { EventEmitter } from 'node:events'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { app } from './app'
import type { EngineWindow } from './browser/engine'
import type { ProtocolSession } from './browser/protocolPipe'
import { type ConsoleMessage, followConsole } from './consoleMessages'
import { allowLine } from './contentPolicy'
import { goneDetails, type RenderProcessGoneDetails } from './crash'
import { noteTyping } from './dialog/typing'
import { ShellEvent } from './events'
import { Frames, type WebFrameMain } from './frames'
import { deliver } from './ipc'
import { type MessageServer, messageServer, type PageLine } from './messageServer'
import { followNavigation, type Navigation, type NavigationObserver } from './navigation'
import type { KeyStroke } from './page/keyStroke'
import { withoutAbsent } from './page/messages'
import type { Notice } from './page/notices'
import { APPLICATION_WORLD, applicationScript, NOTIFY, pageScript, type WebPreferences } from './pageScripts'
import type { PrintToPDFOptions } from './printToPdf'
import { watchResponsiveness } from './responsiveness'
import { decidePermissions, receivedHeaders } from './session'
import { runningEngine } from './startEngine'

export interface WindowOpenDetails {
  url: string
  frameName: string
  referrer: { url: string }
}

/** No page opens windows by itself. The handler may do something else with the address. */
export type WindowOpenHandler = (details: WindowOpenDetails) => { action: 'deny' }

interface WebContentsEvents {
  'did-start-loading': []
  'did-stop-loading': []
  'did-navigate': [event: ShellEvent, url: string]
  'dom-ready': []
  'did-finish-load': []
  'did-fail-load': [event: ShellEvent, code: number, description: string, url: string, isMainFrame: boolean]
  'will-navigate': [event: ShellEvent, url: string]
  'will-redirect': [event: ShellEvent, url: string]
  'page-title-updated': [event: ShellEvent, title: string]
  'console-message': [message: ConsoleMessage]
  'render-process-gone': [event: ShellEvent, details: RenderProcessGoneDetails]
  unresponsive: []
  responsive: []
  destroyed: []
}

/** What a window learns of its page beside the events. */
export interface PageObserver {
  painted(): void
  focused(focused: boolean): void
  /** A key that the page has left alone. */
  key(stroke: KeyStroke): void
  /** The page is about to be destroyed. */
  closing(): void
}

interface Opened {
  page: ProtocolSession
  targetId: string
  navigation: Navigation
}

const all = new Map<number, WebContents>()
let lastId = 0

export class WebContents extends EventEmitter<WebContentsEvents> {
  /** Never given twice while the application runs. */
  readonly id = ++lastId
  readonly #opened: Promise<Opened>
  readonly #observer: PageObserver
  readonly #frames = new Frames()
  /** To the main frame's document. */
  #line: PageLine | undefined
  #loading = false
  #destroyed = false
  #openHandler: WindowOpenHandler = () => ({ action: 'deny' })

  constructor(window: Promise<EngineWindow>, preferences: WebPreferences, observer: PageObserver) {
    super()
    this.#observer = observer
    this.#opened = this.#open(window, applicationScript(preferences), preferences.backgroundThrottling)
    this.#opened.catch(() => this.#destroy())
    all.set(this.id, this)
    app.emit('web-contents-created', new ShellEvent(), this)
  }

  get mainFrame(): WebFrameMain {
    return this.#frames.main
  }

  getURL(): string {
    return this.mainFrame.url
  }

  isLoading(): boolean {
    return this.#loading
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  /** Settles when the page has loaded, or fails when it can't be had. */
  loadURL(url: string): Promise<void> {
    const loaded = this.#opened.then(({ navigation }) => navigation.go(url))
    // Many callers watch the events instead.
    loaded.catch(() => {})
    return loaded
  }

  loadFile(path: string): Promise<void> {
    return this.loadURL(pathToFileURL(resolve(path)).href)
  }

  reload(): void {
    this.#act(({ navigation }) => navigation.reload({ ignoreCache: false }))
  }

  reloadIgnoringCache(): void {
    this.#act(({ navigation }) => navigation.reload({ ignoreCache: true }))
  }

  /** Pushes a message to the document that the main frame shows now. */
  send(channel: string, ...args: unknown[]): void {
    if (this.#destroyed) throw new Error('Object has been destroyed')
    this.#line?.post(['push', channel, withoutAbsent(args)])
  }

  /** Runs code among the page's own scripts. The answer is what it leaves, or what that promises. */
  // biome-ignore lint/suspicious/noExplicitAny: whatever the code answers
  async executeJavaScript(code: string, userGesture = false): Promise<any> {
    const { page } = await this.#opened
    const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async printToPDF(options: PrintToPDFOptions): Promise<Buffer> {
    const [{ page }, { printToPdf }] = await Promise.all([this.#opened, import('./printToPdf')])
    return printToPdf(page, options)
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.#openHandler = handler
  }

  openDevTools(): void {
    this.#act(async ({ targetId }) => {
      const engine = await runningEngine()
      await engine.browser.send('Target.openDevTools', { targetId })
    })
  }

  async #open(
    opening: Promise<EngineWindow>,
    script: (server: string) => string,
    backgroundThrottling = true,
  ): Promise<Opened> {
    const server = await messageServer()
    const window = await opening
    const { page, targetId } = window
    const navigation = this.#followPage(window, server)
    await Promise.all([
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Log.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      page.send('Emulation.setFocusEmulationEnabled', { enabled: !backgroundThrottling }),
      page.send('Runtime.addBinding', { name: NOTIFY, executionContextName: APPLICATION_WORLD }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript }),
      page.send('Page.addScriptToEvaluateOnNewDocument', {
        source: script(server.address),
        worldName: APPLICATION_WORLD,
      }),
    ])
    return { page, targetId, navigation }
  }

  #followPage({ page, targetId, events, closed }: EngineWindow, server: MessageServer): Navigation {
    this.#frames.follow(page)
    const navigation = followNavigation(page, targetId, this.#navigationObserver(server))
    followConsole(page, message => this.emit('console-message', message))
    page.on('Runtime.bindingCalled', ({ name, payload, executionContextId: context }) => {
      const frame = this.#frames.ofContext(context)
      if (name === NOTIFY && frame) this.#noticed(JSON.parse(payload), frame, { page, server, context })
    })
    // A page that wants to be asked before it closes has no say here.
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload')
        void page.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {})
    })
    events.on('pop-up', url => this.#askedToOpen(url))
    events.on('crashed', (status, exitCode) => {
      navigation.broken()
      this.emit('render-process-gone', new ShellEvent(), goneDetails(status, exitCode))
    })
    const stopWatching = watchResponsiveness(page, responsive =>
      this.emit(responsive ? 'responsive' : 'unresponsive'),
    )
    void closed.then(() => {
      stopWatching()
      this.#observer.closing()
      this.#destroy()
    })
    return navigation
  }

  #navigationObserver({ address }: MessageServer): NavigationObserver {
    return {
      mayGo: (url, redirected) => this.#mayGo(url, redirected ? 'will-redirect' : 'will-navigate'),
      headersFor: async (url, statusCode, responseHeaders) => {
        const details = { webContentsId: this.id, url, statusCode, responseHeaders }
        return allowLine(await receivedHeaders(details), address)
      },
      started: () => {
        this.#loading = true
        this.emit('did-start-loading')
      },
      arrived: url => {
        this.#line?.close()
        this.#line = undefined
        decidePermissions(this)
        this.emit('did-navigate', new ShellEvent(), url)
      },
      parsed: () => this.emit('dom-ready'),
      loaded: () => this.emit('did-finish-load'),
      failed: ([code, description], url) =>
        this.emit('did-fail-load', new ShellEvent(), code, description, url, true),
      stopped: () => {
        this.#loading = false
        this.emit('did-stop-loading')
      },
      painted: () => this.#observer.painted(),
    }
  }

  #act(act: (opened: Opened) => unknown) {
    // A window that never opened or has closed has nothing to act on.
    void this.#opened.then(opened => !this.#destroyed && act(opened)).catch(() => {})
  }

  #mayGo(url: string, event: 'will-navigate' | 'will-redirect'): boolean {
    const asked = new ShellEvent()
    this.emit(event, asked, url)
    return !asked.defaultPrevented
  }

  #askedToOpen(url: string, frameName = '', referrer = this.getURL()) {
    this.#openHandler({ url, frameName, referrer: { url: referrer } })
  }

  #noticed(notice: Notice, frame: WebFrameMain, document: Document) {
    switch (notice[0]) {
      case 'hello':
        return this.#connect(notice[1], notice[2], frame, document)
      case 'focus':
        return this.#observer.focused(notice[1])
      case 'key':
        return this.#observer.key(notice[1])
      case 'typing':
        return noteTyping()
      case 'title':
        return void (frame === this.mainFrame && this.emit('page-title-updated', new ShellEvent(), notice[1]))
      case 'open':
        return this.#askedToOpen(notice[1], notice[2], frame.url)
      case 'navigate':
        // Only the application knows another program for such an address, or a page of its own.
        return void this.#mayGo(notice[1], 'will-navigate')
    }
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
    all.delete(this.id)
    this.emit('destroyed')
  }
}

export const webContents = {
  getAllWebContents: (): WebContents[] => [...all.values()],
  fromId: (id: number): WebContents | undefined => all.get(id),
}

/** The world of our script in one document. */
interface Document {
  page: ProtocolSession
  context: number
  server: MessageServer
}

/** Only the browser knows where a page's file lies. */
async function pathOfFile(page: ProtocolSession, contextId: number, file: number): Promise<string> {
  const { result } = await page.send('Runtime.evaluate', { contextId, expression: `receivedFile(${file})` })
  const { path } = await page.send('DOM.getFileInfo', { objectId: result.objectId ?? '' })
  return path
}
