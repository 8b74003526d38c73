import { once } from 'node:events'
import type { WebContents } from '../webContents'
import { dialog } from '.'
import type { DialogParent } from './dialogWindow'

export interface PageQuestion {
  type: 'alert' | 'confirm'
  text: string
  /** The page has gone, or has been sent elsewhere. */
  over: AbortSignal
}

/**
 * A page's `alert` or `confirm`, under the name of its site, so that it can't pass for the application's own. It stands
 * over the page that asks: while another one is in front there, it waits. Where nobody can ever see the page, as in an
 * agent's hidden window, the answer is no.
 */
export async function askForPage(
  page: WebContents,
  window: DialogParent,
  { type, text, over }: PageQuestion,
): Promise<boolean> {
  const address = page.getURL()
  const site = (URL.canParse(address) && new URL(address).host) || 'This page'
  const buttons = type === 'confirm' ? ['OK', 'Cancel'] : ['OK']
  const question = {
    title: site,
    message: `${site} says`,
    detail: text,
    buttons,
    cancelId: buttons.length - 1,
  }
  // Letters that are typed as it opens belong to the page, and not to the application's own.
  const parent = {
    getBounds: () => window.getBounds(),
    isDestroyed: () => window.isDestroyed(),
    on: window.on.bind(window),
    off: window.off.bind(window),
    webContents: page,
  }
  for (;;) {
    if (!page.isShown && page === window.webContents) return false
    if (!page.isShown) await once(page, 'shown', { signal: over }).catch(() => {})
    if (over.aborted) return false
    const left = new AbortController()
    const leave = () => left.abort()
    page.once('hidden', leave)
    const signal = AbortSignal.any([over, left.signal])
    // A question that can't be shown is answered with no.
    const answer = await dialog.showMessageBox(parent, { ...question, signal }).catch(() => undefined)
    page.off('hidden', leave)
    if (!left.signal.aborted) return !over.aborted && answer?.response === 0
  }
}
