import type { Page } from '../../lib/security/pages'
import type { AppBrowserWindows, TabPlace } from '../../lib/windows/appBrowserWindows'

/**
 * Finds the window and the tab over which a page's question stands. A closed tab has no window any more, and its
 * question must still leave the one that it had.
 */
export function askedWindows(browsers: Pick<AppBrowserWindows, 'placeOfTab'>) {
  const askedIn = new WeakMap<Page, TabPlace>()
  return (tab: Page): TabPlace | undefined => {
    const place = browsers.placeOfTab(tab) ?? askedIn.get(tab)
    if (!place || place.owner.isDestroyed()) return undefined
    askedIn.set(tab, place)
    return place
  }
}
