/** What the windows need from areas that are created after them. */
import type { BrowserSurfaceState } from '../../types'
import type { Page, PageWindow } from '../security/pages'

/** A window's in-app browser, as far as the window uses it. */
export interface WindowBrowser {
  onState(listener: (state: BrowserSurfaceState) => void): unknown
  /** Undefined if the page isn't one of its tabs. */
  tabIdOf(page: Page): number | undefined
  setVisible(visible: boolean): unknown
  /**
   * False while the browser's panel is closed. Otherwise the browser handles the command, even if there is nothing to
   * reload.
   */
  reloadFromMenu(ignoreCache: boolean): boolean
  destroyAll(): void
}

export interface WindowsNeighbours<Surface extends WindowBrowser = WindowBrowser> {
  shownChats: { screen(pageId: number, showsChat: boolean): void }
  /** The draft ids with unsent text that belongs to no chat, the latest first. */
  unsentWords: { owners(): Promise<string[]> }
  browser: { createBrowserSurface(getWindow: () => PageWindow): Surface }
  orb: {
    requestOrbFromFocusedWindow(): void
    hideView(page: Page): void
  }
}
