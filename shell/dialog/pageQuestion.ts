import { once } from 'node:events'
import type { WebContents } from '../webContents'
import { dialog } from '.'
import type { DialogParent } from './dialogWindow'

export interface PageQuestion {
  type: 'alert' | 'confirm'
  text: string
  /** Aborted when the page has closed or has loaded another address. */
  over: AbortSignal
}

/** Shows a page's `alert` or `confirm` under the name of its site, so that it can't pass for the application's own. */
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
  const answer = await overPage(page, window, over, (parent, signal) =>
    dialog.showMessageBox(parent, { ...question, signal }),
  )
  return answer?.response === 0
}

/** Whether the person can ever see the page. An agent's hidden window never shows its page. */
export const canBeSeen = (page: WebContents, window: DialogParent): boolean =>
  page.isShown || page !== window.webContents

/**
 * Asks a page's question over that page. While another page is in front there, the question waits. Returns undefined if
 * nobody can ever see the page, or if the page or the question is gone.
 */
export async function overPage<Answer>(
  page: WebContents,
  window: DialogParent,
  withdrawn: AbortSignal,
  ask: (parent: DialogParent, signal: AbortSignal) => Promise<Answer>,
): Promise<Answer | undefined> {
  // Letters that are typed as the dialog opens are given back to this page, not to the application's own page.
  const parent = {
    getBackgroundColor: () => window.getBackgroundColor(),
    getBounds: () => window.getBounds(),
    isDestroyed: () => window.isDestroyed(),
    on: window.on.bind(window),
    off: window.off.bind(window),
    webContents: page,
  }
  const gone = new AbortController()
  page.once('destroyed', () => gone.abort())
  const over = AbortSignal.any([withdrawn, gone.signal])
  for (;;) {
    if (!canBeSeen(page, window)) return
    if (!page.isShown) await once(page, 'shown', { signal: over }).catch(() => {})
    if (over.aborted) return
    const left = new AbortController()
    const leave = () => left.abort()
    page.once('hidden', leave)
    // If the question can't be shown, it has no answer.
    const answer = await ask(parent, AbortSignal.any([over, left.signal])).catch(() => undefined)
    page.off('hidden', leave)
    if (!left.signal.aborted) return over.aborted ? undefined : answer
  }
}
