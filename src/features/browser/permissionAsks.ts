/** Carries a tab's question to the window that holds it, and the person's answer back. */
import type { MainBridge } from '../../../bridge/main'
import { type BrowserPermissionGate, createBrowserPermissionGate } from '../../lib/browser/permissionGate'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { AppBrowserWindows } from '../../lib/windows/appBrowserWindows'
import { askedWindows } from './askedWindows'
import { type IsTrustedSender, trustedOnly } from './trusted'

export interface TabAsksNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  browsers: Pick<AppBrowserWindows, 'ownsWebContents' | 'placeOfTab'>
  logTelemetry: LogTelemetry
}

export function permissionAsksFeature(needs: TabAsksNeeds): BrowserPermissionGate {
  const { bridge, isTrustedSender, browsers, logTelemetry } = needs
  const placeToAsk = askedWindows(browsers)

  const gate = createBrowserPermissionGate({
    ownsWebContents: browsers.ownsWebContents,
    notify({ type, page, ...ask }) {
      const place = placeToAsk(page)
      if (!place) return void gate.resolve(ask.requestId, false)
      const event = type === 'ask' ? 'onBrowserPermissionAsk' : 'onBrowserPermissionClear'
      bridge.push(place.owner, event, { ...ask, tabId: place.tabId })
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
