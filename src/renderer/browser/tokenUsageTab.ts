import type { Bridge } from '../../../bridge/page'

export const TOO_MANY_TABS = 'Close a browser tab, then try again.'

const DASHBOARD = '/dashboard/admin'
const SECTION = 'token-usage'

type Tabs = Pick<Bridge, 'browserGetState' | 'browserActivateTab' | 'browserOpenTab'>

/** Shows the service's token-usage dashboard in the in-app browser, if possible in the tab that already has it. */
export async function openTokenUsageTab(
  bridge: Tabs,
  appUrl: string,
): Promise<{ ok: true } | { ok: false; reason: 'tab_cap' | 'error' }> {
  try {
    const browser = await bridge.browserGetState()
    const tab = browser.ok && browser.state?.tabs.find(({ url }) => isTokenUsageUrl(url, appUrl))
    if (tab && (await bridge.browserActivateTab(tab.id)).ok) return { ok: true }
    const { ok, reason } = await bridge.browserOpenTab(
      new URL(`${DASHBOARD}?section=${SECTION}`, appUrl).href,
    )
    return ok ? { ok } : { ok: false, reason: reason === 'tab_cap' ? reason : 'error' }
  } catch {
    return { ok: false, reason: 'error' }
  }
}

/** Also true for the sign-in page that leads there. */
export function isTokenUsageUrl(address: string, appUrl: string): boolean {
  try {
    const { origin } = new URL(appUrl)
    const shown = new URL(address)
    const isSignIn = shown.origin === origin && shown.pathname === '/login'
    const meant = isSignIn ? new URL(shown.searchParams.get('returnTo') ?? '', origin) : shown
    return (
      meant.origin === origin && meant.pathname === DASHBOARD && meant.searchParams.get('section') === SECTION
    )
  } catch {
    return false
  }
}
