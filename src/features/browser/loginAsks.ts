/** Carries an agent's wish for a sign-in to the window that holds the tab, and the person's answer back. */
import { type BrowserLoginAskGate, createBrowserLoginAskGate } from '../../lib/browser/agent/loginAsk'
import { askedWindows } from './askedWindows'
import type { TabAsksNeeds } from './permissionAsks'
import { trustedOnly } from './trusted'

export function loginAsksFeature(needs: TabAsksNeeds): BrowserLoginAskGate {
  const { bridge, isTrustedSender, browsers, logTelemetry } = needs
  const windowToAsk = askedWindows(browsers)

  const gate = createBrowserLoginAskGate({
    notify({ type, page, ...ask }) {
      const owner = windowToAsk(page)
      if (owner) bridge.push(owner, type === 'ask' ? 'onBrowserLoginAsk' : 'onBrowserLoginClear', ask)
      else gate.resolve(ask.requestId, false)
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
