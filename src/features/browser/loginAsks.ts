/** Carries an agent's wish for a sign-in to the window that holds the tab, and the person's answer back. */
import { type BrowserLoginAskGate, createBrowserLoginAskGate } from '../../lib/browser/agent/loginAsk'
import { askedWindows } from './askedWindows'
import type { TabAsksNeeds } from './permissionAsks'
import { trustedOnly } from './trusted'

export function loginAsksFeature(needs: TabAsksNeeds): BrowserLoginAskGate {
  const { bridge, isTrustedSender, browsers, logTelemetry } = needs
  const placeToAsk = askedWindows(browsers)

  const gate = createBrowserLoginAskGate({
    notify({ type, page, ...ask }) {
      const place = placeToAsk(page)
      if (!place) return void gate.resolve(ask.requestId, false)
      const event = type === 'ask' ? 'onBrowserLoginAsk' : 'onBrowserLoginClear'
      bridge.push(place.owner, event, { ...ask, tabId: place.tabId })
    },
  })

  bridge.handle(
    'browserLoginRespond',
    trustedOnly(isTrustedSender)(({ requestId, done }) => {
      logTelemetry('browser_login_ask', { ok: done === true })
      return { ok: gate.resolve(requestId, done === true) }
    }),
  )
  return gate
}
