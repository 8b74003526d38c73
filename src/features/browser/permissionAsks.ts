/** Carries a tab's question to the window that holds it, and the person's answer back. */
import type { MainBridge } from '../../../bridge/main'
import { type BrowserPermissionGate, createBrowserPermissionGate } from '../../lib/browser/permissionGate'
import type { Page } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/telemetryLog'
import type { AppBrowserWindows } from '../../lib/windows/appBrowserWindows'
import { type IsTrustedSender, trustedOnly } from './trusted'

export interface PermissionAsksNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  browsers: Pick<AppBrowserWindows, 'ownsWebContents' | 'ownerForWebContents'>
  logTelemetry: LogTelemetry
}

export function permissionAsksFeature(needs: PermissionAsksNeeds): BrowserPermissionGate {
  const { bridge, isTrustedSender, browsers, logTelemetry } = needs
  /** A tab that was closed has no window any more, and its question must still leave the one it had. */
  const askedIn = new WeakMap<Page, Page>()

  const gate = createBrowserPermissionGate({
    ownsWebContents: browsers.ownsWebContents,
    notify({ type, page, ...ask }) {
      const owner = browsers.ownerForWebContents(page) ?? askedIn.get(page)
      if (!owner || owner.isDestroyed()) return void gate.resolve(ask.requestId, false)
      askedIn.set(page, owner)
      bridge.push(owner, type === 'ask' ? 'onBrowserPermissionAsk' : 'onBrowserPermissionClear', ask)
    },
  })

  bridge.handle(
    'browserPermissionRespond',
    trustedOnly(isTrustedSender)(({ requestId, allow }) => {
      if (allow === true) logTelemetry('browser_permission', { ok: true, permission: 'granted' })
      return { ok: gate.resolve(requestId, allow) }
    }),
  )
  return gate
}
