import { vi } from 'vitest'
import type { PageFrame, PageMessage } from '../../src/lib/security/pages'

let pages = 0

/** A window with a page at this address, with all that the main process uses. */
export function fakeWindow(url = 'file:///app/dist/index.html') {
  const mainFrame = { url, parent: null as PageFrame | null, isDestroyed: () => false }
  const sent: unknown[][] = []
  const webContents = {
    id: ++pages,
    mainFrame: mainFrame as PageFrame | null,
    isDestroyed: () => false,
    getURL: () => mainFrame.url,
    send: (...values: unknown[]) => void sent.push(values),
  }
  const isDestroyed = vi.fn(() => false)
  const message: PageMessage = { sender: webContents, senderFrame: mainFrame }
  return { webContents, mainFrame, isDestroyed, sent, message }
}
