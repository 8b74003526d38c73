/** A web page over a part of a window. It loads and runs even while it isn't shown, and closes with its window. */
import type { EnginePage, EngineWindow, PopUp } from './browser/engineWindows'
import type { Rectangle } from './geometry'
import type { WebPreferences } from './pageScripts'
import { sessionOf, WebContents } from './webContents'

export interface WebContentsViewOptions {
  /** The window that will show the page. A page can't move to another window. */
  window: { readonly contentView: ContentView }
  webPreferences?: WebPreferences
  /** The pop-up that becomes the view. Its opener must be in the same window and the same session. */
  popUp?: PopUp
}

/** The browser's page for each view, and its window for each window's content. */
const pages = new WeakMap<WebContentsView, Promise<EnginePage>>()
const windows = new WeakMap<ContentView, Promise<EngineWindow>>()
const homes = new WeakMap<WebContentsView, ContentView>()

export class WebContentsView {
  readonly webContents: WebContents
  #bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 }

  constructor({ window: { contentView }, webPreferences = {}, popUp }: WebContentsViewOptions) {
    const { partition } = sessionOf(webPreferences)
    const page = windows.get(contentView)!.then(window => window.openView(partition, popUp))
    pages.set(this, page)
    homes.set(this, contentView)
    this.webContents = new WebContents(page, webPreferences, contentView.observer)
    this.webContents.setBackgroundColor('#ffffff')
  }

  getBounds(): Rectangle {
    return { ...this.#bounds }
  }

  /** Places the view within the window's content. Until then it fills the window. */
  setBounds({ x, y, width, height }: Rectangle): void {
    this.#bounds = { x, y, width, height }
    act(this, page => page.place(this.#bounds))
  }

  /** Sets the colour behind a page without a background of its own: "#rrggbb". */
  setBackgroundColor(color: string): void {
    this.webContents.setBackgroundColor(color)
  }
}

/** The views that a window shows over its own page. */
export class ContentView {
  #children: WebContentsView[] = []

  constructor(
    window: Promise<EngineWindow>,
    /** Only the shell itself uses this: it reports to the window about its views. */
    readonly observer: ConstructorParameters<typeof WebContents>[2],
  ) {
    windows.set(this, window)
  }

  /** The views from bottom to top. */
  get children(): WebContentsView[] {
    return this.#children.filter(view => !view.webContents.isDestroyed())
  }

  addChildView(view: WebContentsView): void {
    if (homes.get(view) !== this) throw new Error('This view was made for another window.')
    this.#children = [...this.children.filter(other => other !== view), view]
    act(view, page => page.show())
    view.webContents.setShown(true)
  }

  removeChildView(view: WebContentsView): void {
    if (!this.#children.includes(view)) return
    this.#children = this.children.filter(other => other !== view)
    act(view, page => page.hide())
    view.webContents.setShown(false)
  }
}

function act(view: WebContentsView, work: (page: EnginePage) => unknown) {
  // If this fails, the view never opened or has closed.
  void pages
    .get(view)!
    .then(work)
    .catch(() => {})
}
