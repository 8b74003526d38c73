/**
 * Which in-app browser belongs to which window. Each window has at most one, created on first use and destroyed with
 * it.
 */
import type { BrowserSurfaceState } from '../../types'
import type { Page, PageWindow } from '../security/pages'
import type { WindowBrowser } from './neighbours'

export interface AppBrowserWindowsNeeds<Surface> {
  /** The application window that shows this page. */
  findWindow(page: Page): PageWindow | undefined
  createSurface(getWindow: () => PageWindow): Surface
  onState(page: Page, state: BrowserSurfaceState): void
}

export interface TabPlace {
  owner: Page
  tabId: number
}

export type AppBrowserWindows<Surface extends WindowBrowser = WindowBrowser> = ReturnType<
  typeof createAppBrowserWindows<Surface>
>

export function createAppBrowserWindows<Surface extends WindowBrowser>({
  findWindow,
  createSurface,
  onState,
}: AppBrowserWindowsNeeds<Surface>) {
  const entries = new Map<number, { page: Page; surface: Surface }>()

  const peek = (page?: Page): Surface | undefined => page && entries.get(page.id)?.surface

  /** The application's page whose browser contains this tab, and the tab's id there. */
  function placeOfTab(tab: Page): TabPlace | undefined {
    for (const { page: owner, surface } of entries.values()) {
      const tabId = surface.tabIdOf(tab)
      if (tabId !== undefined) return { owner, tabId }
    }
    return undefined
  }

  function forSender(page: Page): Surface {
    const window = findWindow(page)
    if (!window || window.isDestroyed()) throw new Error('No Nuvro window is ready for this browser.')
    const known = peek(page)
    if (known) return known
    const surface = createSurface(() => window)
    surface.onState(state => !page.isDestroyed() && onState(page, state))
    entries.set(page.id, { page, surface })
    return surface
  }

  function close(pageId: number): void {
    const surface = entries.get(pageId)?.surface
    entries.delete(pageId)
    try {
      surface?.destroyAll()
    } catch {
      // If this fails, the tabs still close with the window.
    }
  }

  return {
    forSender,
    peek,
    placeOfTab,
    ownsWebContents: (tab: Page): boolean => placeOfTab(tab) !== undefined,
    close,
    destroyAll(): void {
      for (const pageId of [...entries.keys()]) close(pageId)
    },
  }
}
