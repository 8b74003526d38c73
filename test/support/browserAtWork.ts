/** A window's browser whose views are stand-ins: the test says what their pages do. */
import { EventEmitter } from 'node:events'
import { vi } from 'vitest'
import type { MenuItemConstructorOptions, Rectangle, WebPreferences, WindowOpenHandler } from '../../shell'
import { createBrowserSurface } from '../../src/lib/browser/surface/browserSurface'
import type { SurfaceOptions } from '../../src/lib/browser/surface/options'
import type { BrowserSession } from '../../src/lib/browser/surface/session'
import { temporaryFolder } from './temporaryFolder'

/** As in the application, all windows share it. */
const session = new EventEmitter()

class FakePage extends EventEmitter {
  readonly session = session
  readonly navigationHistory = { canGoBack: () => false, canGoForward: () => false }
  url = ''
  zoom = 1
  isClosed = false
  openWindow?: WindowOpenHandler
  loadURL = vi.fn(async (_url: string) => {})
  reload = vi.fn()
  focus = vi.fn()
  printToPDF = async () => Buffer.from('%PDF')
  getURL = () => this.url
  getTitle = () => ''
  getUserAgent = () => ''
  getZoomFactor = () => this.zoom
  isDestroyed = () => this.isClosed

  constructor(readonly preferences: WebPreferences) {
    super()
  }
  setZoomFactor(factor: number) {
    this.zoom = factor
  }
  setWindowOpenHandler(handler: WindowOpenHandler) {
    this.openWindow = handler
  }
  close() {
    this.isClosed = true
    queueMicrotask(() => this.emit('destroyed'))
  }
  arrive(url: string) {
    this.url = url
    this.emit('did-navigate', {}, url)
  }
}

class FakeView {
  bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  constructor(readonly webContents: FakePage) {}
  getBounds = () => this.bounds
  setBounds(bounds: Rectangle) {
    this.bounds = bounds
  }
}

export function browserAtWork(options: Partial<SurfaceOptions> = {}) {
  const downloadsDir = options.getDownloadsDir?.() ?? temporaryFolder()
  const children = new Set<FakeView>()
  const sessions: BrowserSession[] = []
  const menus: MenuItemConstructorOptions[][] = []
  const person = { isWriting: false }
  const window = {
    isDestroyed: () => false,
    webContents: { getZoomFactor: () => 1.25, focus() {}, executeJavaScript: async () => person.isWriting },
    contentView: {
      addChildView: (view: FakeView) => children.add(view),
      removeChildView: (view: FakeView) => children.delete(view),
    },
  }
  const surface = createBrowserSurface({
    getWindow: () => window as never,
    createView: preferences => new FakeView(new FakePage(preferences)) as never,
    platform: 'linux',
    logTelemetry() {},
    Menu: { buildFromTemplate: template => ({ popup: () => menus.push(template) }) as never },
    clipboard: { writeText: async () => {} },
    historyStore: { record: async () => true, noteTitle: async () => {} },
    zoomStore: { load: () => new Map(), save: async () => {} },
    getDownloadsDir: () => downloadsDir,
    openDownloadFile: async () => '',
    revealDownloadFile() {},
    onSessionChange: snapshot => sessions.push(snapshot),
    ...options,
  })
  return {
    surface,
    person,
    sessions,
    menus,
    downloadsDir,
    pageOf: (id: number | null) => surface.getTabWebContents(id!) as unknown as FakePage,
    viewsInWindow: () => [...children].filter(({ webContents }) => !webContents.isClosed),
  }
}
