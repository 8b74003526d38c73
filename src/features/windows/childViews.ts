/** The views that lie over a window's page: its in-app browser and the orb. */
import type { WebContents } from '../../../shell'
import type { AppBrowserWindows } from '../../lib/windows/appBrowserWindows'
import type { WindowsNeighbours } from '../../lib/windows/neighbours'
import type { MainWindows } from './mainWindows'

export interface ChildViewsNeeds {
  windows: Pick<MainWindows, 'accompany' | 'mainAppWindows'>
  browsers: Pick<AppBrowserWindows, 'peek' | 'close' | 'destroyAll'>
  orb: Pick<WindowsNeighbours['orb'], 'hideView'>
}

export function childViewsFeature({ windows, browsers, orb }: ChildViewsNeeds): void {
  windows.accompany({
    opened: ({ webContents: page }) =>
      hideViewsOnWorkspaceReload(page, () => {
        browsers.peek(page)?.setVisible(false)
        orb.hideView(page)
      }),
    closed(pageId) {
      browsers.close(pageId)
      if (windows.mainAppWindows().length === 0) browsers.destroyAll()
    },
  })
}

/** No view may cover a page that is loading or gone. The next page shows them again if it wants. */
function hideViewsOnWorkspaceReload(page: WebContents, hide: () => void): void {
  page.on('did-start-navigation', hide)
  page.on('render-process-gone', hide)
}
