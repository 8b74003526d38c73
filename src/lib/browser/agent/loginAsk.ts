/**
 * Parks an agent's call while the person signs in. It waits on the tab and not on its site, since a sign-in may pass
 * through others, and only ever looks whether there is a password field.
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
  /** The sign-in was seen to finish, and nobody pressed Done. */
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
        // To the prompt, Done means "yes, still". That buys one more period and no second prompt.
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

    /** The person's answer. False when no such ask is open. */
    resolve(requestId: number, done: boolean): boolean {
      const ask = asks.get(requestId)
      ask?.answer(done)
      return ask !== undefined
    },
  }
}

/** Calls back once the page rests at an ordinary address and asks for no password. Answers the function that stops it. */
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
    // A redirect takes the document from under a probe.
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
