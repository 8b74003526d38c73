/** The actions that choose the page. */
import { normalizeUrl } from '../../address'
import { type Action, type AgentCall, wholeNumberOf } from '../agentCall'

const OPEN_SETTLE_MS = 20

export const open: Action = async (call, args) => {
  const { driver, host, panel } = call
  const namesTab = args.tab != null
  if (namesTab && !args.url) {
    switchTab(call, args.tab)
    if (!call.hasPage())
      return { text: 'Switched to blank tab. Call browser_open with a url to load a page.' }
    return { ...(await call.read(call.page())), tab_id: panel?.activeTabId() }
  }

  const url = normalizeUrl(args.url)
  if (!url) throw new Error('Only http and https addresses can be opened.')
  if (!host.navigationAllowed(url))
    throw new Error('That site is not on the allowed list for Nuvro on this Mac.')
  if (namesTab && panel) switchTab(call, args.tab)
  const page = call.pageToLoadInto(args.new_tab === true)
  // Read now, as the person may switch tabs while this one loads.
  const tab_id = panel?.activeTabId() ?? null
  call.refuseIfHeld(page)
  await driver.load(page, url)
  await driver.sleep(OPEN_SETTLE_MS)
  return { ...(await call.read(page)), tab_id }
}

function switchTab({ panel }: AgentCall, tab: unknown): void {
  const number = wholeNumberOf(tab) ?? 0
  if (number < 1) throw new Error('tab must be a 1-based tab number.')
  if (!panel) throw new Error('Tab switching is only available in the Nuvro window browser.')
  if (!panel.switchTab(number)) throw new Error(`No tab ${number} is open.`)
}

const historyStep =
  (can: 'canGoBack' | 'canGoForward', go: 'goBack' | 'goForward', refusal: string): Action =>
  async call => {
    const page = call.page()
    if (!page.navigationHistory[can]()) throw new Error(refusal)
    const before = page.getURL()
    page.navigationHistory[go]()
    await call.driver.settle(page, before)
    return call.read(page)
  }

export const back = historyStep('canGoBack', 'goBack', 'There is no previous page.')
export const forward = historyStep('canGoForward', 'goForward', 'There is no next page.')

export const closeTab: Action = async ({ panel }, args) => {
  const id = wholeNumberOf(args.tab_id) ?? 0
  if (id < 1) throw new Error('tab_id must be a tab id from a previous result.')
  if (!panel) throw new Error('Closing tabs is only available in the Nuvro window browser.')
  if (!panel.closeTab(id)) throw new Error('No tab with that id is open.')
  return { text: 'Tab closed.' }
}
