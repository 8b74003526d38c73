/** A web page that lies over a part of a window. It loads and lives whether it shows or not, and goes with its window. */
import type { EnginePage, EngineWindow, PopUp } from './browser/engineWindows'
import type { Rectangle } from './geometry'
import type { WebPreferences } from './pageScripts'
import { sessionOf, WebContents } from './webContents'

export interface WebContentsViewOptions {
  /** A page can't move from one window to another, so it is made in the one that will show it. */
  window: { readonly contentView: ContentView }
  webPreferences?: WebPreferences
  /** What becomes the view. Its opener lies in the same window and the same session. */
  popUp?: PopUp
}

/** What each view and each window's content stand for in the browser. */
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

  /** Within the window's content. Until it is placed it has the window's size. */
  setBounds({ x, y, width, height }: Rectangle): void {
    this.#bounds = { x, y, width, height }
    act(this, page => page.place(this.#bounds))
  }

  /** Behind a page without a colour of its own: "#rrggbb". */
  setBackgroundColor(color: string): void {
    this.webContents.setBackgroundColor(color)
  }
}

/** What a window shows over its own page. */
export class ContentView {
  #children: WebContentsView[] = []

  constructor(
    window: Promise<EngineWindow>,
    /** For the shell itself: what the window learns of its views. */
    readonly observer: ConstructorParameters<typeof WebContents>[2],
  ) {
    windows.set(this, window)
  }

  /** The last one lies on top. */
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
  // A view that never opened or has closed has nothing to act on.
  void pages
    .get(view)!
    .then(work)
    .catch(() => {})
}
