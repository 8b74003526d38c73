import { type Page, type PageMessage, type PageWindow, windowOfPage } from './pages'

export interface SenderTestNeeds {
  windows: () => readonly PageWindow[]
  isTrustedRendererFrameUrl: (address: unknown) => boolean
  /** Pages of the browsers inside the application; they may show any address, the application's own too. */
  isInAppBrowserWebContents: (page: Page) => boolean
}

/** Tells whether a message comes from the main frame of an application window that shows the application's page. */
export function createSenderTest({
  windows,
  isTrustedRendererFrameUrl,
  isInAppBrowserWebContents,
}: SenderTestNeeds) {
  return function isTrustedSender(message: PageMessage): boolean {
    try {
      const { sender: page, senderFrame: frame } = message
      if (!page || page.isDestroyed() || isInAppBrowserWebContents(page)) return false
      if (!frame || frame.isDestroyed()) return false
      if (!windowOfPage(windows(), page.id)) return false
      const isMainFrame = page.mainFrame ? frame === page.mainFrame : !frame.parent
      return isMainFrame && isTrustedRendererFrameUrl(frame.url || page.getURL())
    } catch {
      // A page that goes away while it is looked at throws.
      return false
    }
  }
}
