/**
 * Passes a tab's questions to its window, and the person's answers back. A reloaded window doesn't know the open
 * questions, so it gets them again once it listens.
 */
import type { MainBridge } from '../../../bridge/main'
import {
  type BrowserLoginAskGate,
  createBrowserLoginAskGate,
  type LoginNotice,
} from '../../lib/browser/agent/loginAsk'
import {
  type BrowserPermissionGate,
  createBrowserPermissionGate,
  type PermissionNotice,
} from '../../lib/browser/permissionGate'
import type { BrowserSurface } from '../../lib/browser/surface/browserSurface'
import type { Page } from '../../lib/security/pages'
import { type IsTrustedSender, trustedOnly } from '../../lib/security/trustedSender'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { AppBrowserWindows, TabPlace } from '../../lib/windows/appBrowserWindows'
import type { MainWindows } from '../windows/mainWindows'

export interface TabAsksNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  windows: Pick<MainWindows, 'accompany'>
  browsers: Pick<AppBrowserWindows<BrowserSurface>, 'ownsWebContents' | 'peek' | 'placeOfTab'>
  logTelemetry: LogTelemetry
}

export interface TabAsks {
  permissionGate: BrowserPermissionGate
  loginGate: BrowserLoginAskGate
  /** The window's page has begun to listen. */
  pageListens(page: Page): void
}

const EVENTS = {
  permission: { ask: 'onBrowserPermissionAsk', clear: 'onBrowserPermissionClear' },
  login: { ask: 'onBrowserLoginAsk', clear: 'onBrowserLoginClear' },
} as const

export function tabAsksFeature(needs: TabAsksNeeds): TabAsks {
  const { bridge, isTrustedSender, windows, browsers, logTelemetry } = needs
  const trusted = trustedOnly(isTrustedSender)
  /** With the tab's place: a closed tab has no window any more, but its question must still disappear from there. */
  const open = new Map<string, TabPlace & { tell(): void }>()
  const loadedAnew = new WeakSet<Page>()
  windows.accompany({
    opened: ({ webContents }) => webContents.on('did-start-navigation', () => loadedAnew.add(webContents)),
  })

  const relay =
    (kind: keyof typeof EVENTS, refuse: (requestId: number) => void) =>
    ({ type, page, ...ask }: PermissionNotice | LoginNotice) => {
      const key = `${kind} ${ask.requestId}`
      const place = browsers.placeOfTab(page) ?? open.get(key)
      open.delete(key)
      if (!place || place.owner.isDestroyed()) return void (type === 'ask' && refuse(ask.requestId))
      const { owner, tabId } = place
      const tell = () => {
        // Shows the tab, as an engine waits for this answer.
        if (type === 'ask' && kind === 'login') show(place)
        bridge.push(owner, EVENTS[kind][type], { ...ask, tabId })
      }
      if (type === 'ask') open.set(key, { owner, tabId, tell })
      tell()
    }

  /** Leaves the keyboard where it is, as the person may be writing elsewhere. */
  function show({ owner, tabId }: TabPlace): void {
    browsers.peek(owner)?.activateTab(tabId, { focusPage: false })
    bridge.push(owner, 'onBrowserPanelOpen')
  }

  const permissionGate = createBrowserPermissionGate({
    ownsWebContents: browsers.ownsWebContents,
    notify: relay('permission', id => permissionGate.resolve(id, false)),
  })
  const loginGate = createBrowserLoginAskGate({ notify: relay('login', id => loginGate.resolve(id, false)) })

  bridge.handle(
    'browserPermissionRespond',
    trusted(({ requestId, allow }) => {
      if (allow === true) logTelemetry('browser_permission', { ok: true, permission: 'granted' })
      return { ok: permissionGate.resolve(requestId, allow) }
    }),
  )
  bridge.handle(
    'browserLoginRespond',
    trusted(({ requestId, done }) => {
      logTelemetry('browser_login_ask', { ok: done === true })
      return { ok: loginGate.resolve(requestId, done === true) }
    }),
  )

  return {
    permissionGate,
    loginGate,
    pageListens(page) {
      if (loadedAnew.delete(page)) for (const { owner, tell } of open.values()) if (owner === page) tell()
    },
  }
}
