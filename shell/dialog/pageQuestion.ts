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

/** A page's `alert` or `confirm`, under the name of its site, so that it can't pass for the application's own. */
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

/** An agent's hidden window never shows its page. */
export const canBeSeen = (page: WebContents, window: DialogParent): boolean =>
  page.isShown || page !== window.webContents

/**
 * A page's question stands over that page: while another one is in front there, it waits. Nothing where nobody can ever
 * see the page, and when the page or the question is gone.
 */
export async function overPage<Answer>(
  page: WebContents,
  window: DialogParent,
  withdrawn: AbortSignal,
  ask: (parent: DialogParent, signal: AbortSignal) => Promise<Answer>,
): Promise<Answer | undefined> {
  // Letters that are typed as it opens belong to the page, and not to the application's own.
  const parent = {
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
    // One that can't be shown has no answer.
    const answer = await ask(parent, AbortSignal.any([over, left.signal])).catch(() => undefined)
    page.off('hidden', leave)
    if (!left.signal.aborted) return over.aborted ? undefined : answer
  }
}
