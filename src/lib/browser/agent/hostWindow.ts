/**
 * The agent's own page, used when it has no tab of the person's: in a window that is never shown, or in a given one.
 */
import type { BrowserWindowOptions, Session, WebContents } from '../../../../shell'
import { MINUTE_MS } from '../../base/durations'
import { normalizeUrl } from '../address'
import { plainChromeUserAgent } from '../userAgent'

/** Sign-ins made here outlast a restart. Tabs don't use it. */
export const AGENT_BROWSER_PARTITION = 'persist:nuvro-agent-browser'

const HOST_IDLE_MS = 10 * MINUTE_MS

export interface AgentHost {
  readonly webContents: WebContents
  isDestroyed(): boolean
  destroy(): void
}

export type HostWindowOptions = {
  /** On top of the rule that only web addresses open. A throw is a refusal. */
  allowNavigation?(url: string): boolean
} & (
  | { createWindow(options: BrowserWindowOptions): AgentHost & { isVisible(): boolean } }
  | {
      /** Such a host is closed by its owner, not when it is idle. */
      createHost(partition: string): AgentHost
    }
)

export type HostWindow = ReturnType<typeof createHostWindow>

export function createHostWindow(options: HostWindowOptions) {
  let host: (AgentHost & { isVisible?(): boolean }) | undefined
  let blockedNavigation: string | null = null
  let callsInFlight = 0
  let idleTimer: NodeJS.Timeout | undefined

  const page = () => (host?.isDestroyed() ? undefined : host?.webContents)

  function navigationAllowed(url: string): boolean {
    try {
      if (!options.allowNavigation || options.allowNavigation(url)) return true
    } catch {
      // A failing rule refuses.
    }
    blockedNavigation = url
    return false
  }

  function open(): WebContents {
    host =
      'createHost' in options ? options.createHost(AGENT_BROWSER_PARTITION) : options.createWindow(HIDDEN)
    const page = host.webContents
    const mayGoTo = (url: string) => normalizeUrl(url) !== null && navigationAllowed(url)
    page.setUserAgent(plainChromeUserAgent(page.getUserAgent()))
    page.setWindowOpenHandler(({ url }) => {
      // Loads in the same page, or the agent would lose it. The next read reports a failure.
      if (mayGoTo(url)) page.loadURL(url).catch(() => {})
      return { action: 'deny' }
    })
    page.on('will-navigate', (event, url) => mayGoTo(url) || event.preventDefault())
    page.on('will-redirect', (event, url) => navigationAllowed(url) || event.preventDefault())
    lockDownSession(page.session)
    return page
  }

  function destroy(): void {
    clearTimeout(idleTimer)
    if (page()) host?.destroy()
    host = undefined
  }

  /** A hidden window is never throttled, and would run a busy page for ever. */
  function closeWhenIdle(): void {
    if (callsInFlight > 0 || !page() || 'createHost' in options) return
    idleTimer = setTimeout(() => (host?.isVisible?.() ? closeWhenIdle() : destroy()), HOST_IDLE_MS).unref()
  }

  return {
    page,
    ensurePage: (): WebContents => page() ?? open(),
    navigationAllowed,
    destroy,

    takeBlockedNavigation(): string | null {
      const url = blockedNavigation
      blockedNavigation = null
      return url
    },

    /** The window isn't idle until the returned function is called. */
    keepOpen(): () => void {
      callsInFlight++
      clearTimeout(idleTimer)
      return () => {
        callsInFlight--
        closeWhenIdle()
      }
    },
  }
}

const HIDDEN: BrowserWindowOptions = {
  show: false,
  width: 1280,
  height: 900,
  webPreferences: {
    partition: AGENT_BROWSER_PARTITION,
    backgroundThrottling: false,
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    webSecurity: true,
  },
}

const lockedSessions = new WeakSet<Session>()

/** Refuses downloads and permissions. The shell refuses devices everywhere. */
export function lockDownSession(session: Session): void {
  if (lockedSessions.has(session)) return
  lockedSessions.add(session)
  session.on('will-download', event => event.preventDefault())
  session.setPermissionRequestHandler((_page, _permission, answer) => answer(false))
  session.setPermissionCheckHandler(() => false)
}
