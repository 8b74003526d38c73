/**
 * A tab that wants the camera, the location or notifications waits for the person. A yes holds for that origin until
 * the application quits; a no isn't remembered. Copying right after a press needs no question.
 */
import type { BrowserPermissionAsk } from '../../types'
import type { Page } from '../security/pages'
import { webOriginOf } from './address'

const ASKABLE = ['media', 'geolocation', 'notifications']
/** After these events, the page that asked is gone. */
const PAGE_ENDS = ['will-navigate', 'did-navigate', 'destroyed'] as const

type AskingPage = Page &
  Record<'on' | 'off', (event: (typeof PAGE_ENDS)[number], hear: () => void) => void> & {
    takePress(): boolean
  }

export interface PermissionNotice extends Omit<BrowserPermissionAsk, 'tabId'> {
  type: 'ask' | 'clear'
  page: Page
}

export interface PermissionGateNeeds {
  /** Whether the page is a tab. */
  ownsWebContents(page: Page): boolean
  notify(notice: PermissionNotice): void
}

interface Details {
  requestingUrl?: string
}

export type BrowserPermissionGate = ReturnType<typeof createBrowserPermissionGate>

export function createBrowserPermissionGate({ ownsWebContents, notify }: PermissionGateNeeds) {
  const grants = new Set<string>()
  const pending = new Map<number, (allow: boolean) => void>()
  let lastRequestId = 0

  const isAskable = (page: Page, permission: string) => ASKABLE.includes(permission) && ownsWebContents(page)
  const originOf = (page: Page, { requestingUrl }: Details) => webOriginOf(requestingUrl || page.getURL())
  const isGranted = (page: Page, permission: string, details: Details): boolean =>
    isAskable(page, permission) && grants.has(`${originOf(page, details)}|${permission}`)

  function ask(page: AskingPage, origin: string, permission: string, answer: (granted: boolean) => void) {
    const question = { requestId: ++lastRequestId, origin, permission, page }
    const deny = () => resolve(question.requestId, false)
    for (const event of PAGE_ENDS) page.on(event, deny)
    pending.set(question.requestId, allow => {
      for (const event of PAGE_ENDS) page.off(event, deny)
      if (allow) grants.add(`${origin}|${permission}`)
      answer(allow)
      notify({ type: 'clear', ...question })
    })
    notify({ type: 'ask', ...question })
  }

  /** False when the question was already answered. */
  function resolve(requestId: number, allow: unknown): boolean {
    const settle = pending.get(requestId)
    pending.delete(requestId)
    settle?.(allow === true)
    return settle !== undefined
  }

  return {
    isGranted,
    resolve,
    /** False leaves the request to the caller. */
    handle(page: Page, permission: string, answer: (granted: boolean) => void, details: Details): boolean {
      if (permission === 'clipboard-sanitized-write' && ownsWebContents(page)) {
        answer((page as AskingPage).takePress())
        return true
      }
      if (!isAskable(page, permission)) return false
      const origin = originOf(page, details)
      if (!origin) answer(false)
      else if (isGranted(page, permission, details)) answer(true)
      else ask(page as AskingPage, origin, permission, answer)
      return true
    },
  }
}
