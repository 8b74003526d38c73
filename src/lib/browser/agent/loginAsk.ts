/**
 * Parks an agent's call while the person signs in. It watches the tab rather than its site, since a sign-in may pass
 * through others, and only checks for a password field.
 */
import type { WebContents } from '../../../../shell'
import type { BrowserLoginAsk } from '../../../types'
import { textOf } from '../../base/json/fields'
import { webOriginOf } from '../address'

const DEFAULT_TIMEOUT_MS = 300_000
const POLL_MS = 500
const AUTH_URL = /login|signin|auth|sso/i
const NAVIGATIONS = ['will-navigate', 'did-start-navigation', 'did-navigate', 'did-navigate-in-page'] as const

export const HAS_PASSWORD_FIELD = `document.querySelector('input[type=password]') !== null`
const COMPLETION_PROBE = `({ ready: document.readyState === 'complete', hasPassword: ${HAS_PASSWORD_FIELD} })`

export interface LoginNotice extends Omit<BrowserLoginAsk, 'tabId'> {
  type: 'ask' | 'clear'
  page: WebContents
}

export interface LoginOutcome {
  loggedIn: boolean
  /** The sign-in ended by itself, without a press of Done. */
  auto?: true
  reason?: 'timeout'
}

export type BrowserLoginAskGate = ReturnType<typeof createBrowserLoginAskGate>

export function createBrowserLoginAskGate({ notify }: { notify(notice: LoginNotice): void }) {
  const asks = new Map<number, { page: WebContents; answer(done: boolean): void }>()
  let lastId = 0

  const isSuspended = (page: WebContents) => [...asks.values()].some(ask => ask.page === page)

  const open = (page: WebContents, origin: string, reason: string) =>
    new Promise<LoginOutcome>(resolve => {
      const requestId = ++lastId
      const tell = (type: LoginNotice['type'], more?: Pick<LoginNotice, 'reason' | 'retry'>) =>
        notify({ type, page, requestId, origin, retry: false, ...more })
      const closed = () => settle({ loggedIn: false })
      const timedOut = () => settle({ loggedIn: false, reason: 'timeout' })
      const stopWatching = watchForSignIn(page, () => settle({ loggedIn: true, auto: true }))
      let isPrompting = false
      let timer = setTimeout(() => {
        isPrompting = true
        tell('ask', { reason: 'Still signing in?', retry: true })
      }, DEFAULT_TIMEOUT_MS).unref()

      function answer(done: boolean) {
        if (!isPrompting) return settle({ loggedIn: done })
        if (!done) return timedOut()
        // Done in this prompt means "yes, still signing in". It gives one more period, without a second prompt.
        isPrompting = false
        timer = setTimeout(timedOut, DEFAULT_TIMEOUT_MS).unref()
        tell('ask', { reason: '' })
      }

      function settle(outcome: LoginOutcome): void {
        asks.delete(requestId)
        clearTimeout(timer)
        stopWatching()
        page.off('destroyed', closed)
        resolve(outcome)
        tell('clear')
      }

      asks.set(requestId, { page, answer })
      page.once('destroyed', closed)
      tell('ask', { reason })
    })

  return {
    isSuspended,

    async ask(page: WebContents, { reason }: { reason?: unknown } = {}): Promise<LoginOutcome> {
      const origin = !page.isDestroyed() && webOriginOf(page.getURL())
      if (!origin) throw new Error('That tab is not on a web page.')
      if (isSuspended(page)) throw new Error('That tab is already waiting for sign-in.')
      return open(page, origin, textOf(reason).slice(0, 200))
    },

    /** Takes the person's answer. False when the ask isn't open any more. */
    resolve(requestId: number, done: boolean): boolean {
      const ask = asks.get(requestId)
      ask?.answer(done)
      return ask !== undefined
    },
  }
}

/**
 * Calls back once the page stays at an ordinary address and asks for no password. Returns the function that stops it.
 */
function watchForSignIn(page: WebContents, signedIn: () => void): () => void {
  let revision = 0
  let isWatching = true
  let timer = setTimeout(poll, POLL_MS).unref()
  const moved = () => void revision++
  for (const event of NAVIGATIONS) page.on(event as 'did-navigate', moved)

  async function looksSignedIn(): Promise<boolean> {
    const [before, url] = [revision, page.getURL()]
    if (page.isLoading() || !webOriginOf(url) || AUTH_URL.test(url)) return false
    const { ready, hasPassword } = await page.executeJavaScript(COMPLETION_PROBE)
    return ready && !hasPassword && revision === before && !page.isLoading() && page.getURL() === url
  }

  async function poll(): Promise<void> {
    // A redirect may replace the document during the check.
    const isDone = await looksSignedIn().catch(() => false)
    if (!isWatching) return
    if (isDone) signedIn()
    else timer = setTimeout(poll, POLL_MS).unref()
  }

  return () => {
    isWatching = false
    clearTimeout(timer)
    for (const event of NAVIGATIONS) page.off(event as 'did-navigate', moved)
  }
}
