import type { Page } from '../../lib/security/pages'
import type { AppBrowserWindows } from '../../lib/windows/appBrowserWindows'

/** Finds the window that shows a tab's questions. A closed tab has none any more, and they must still leave the one it had. */
export function askedWindows(browsers: Pick<AppBrowserWindows, 'ownerForWebContents'>) {
  const askedIn = new WeakMap<Page, Page>()
  return (tab: Page): Page | undefined => {
    const owner = browsers.ownerForWebContents(tab) ?? askedIn.get(tab)
    if (!owner || owner.isDestroyed()) return undefined
    askedIn.set(tab, owner)
    return owner
  }
}
