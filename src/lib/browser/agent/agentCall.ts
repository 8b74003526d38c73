/** What a call of a browser tool works with, and on which page it acts. */
import type { WebContents } from '../../../../shell'
import { type Fields, finiteNumber } from '../../base/json/fields'
import { isHttpUrl } from '../../base/text/webAddress'
import type { HostWindow } from './hostWindow'
import type { BrowserLoginAskGate } from './loginAsk'
import type { PageDriver } from './pageDriver'
import type { Panel } from './panelHost'

export const NO_PAGE = 'Nothing is open in the Nuvro browser yet. Open a page with browser_open first.'

export interface ActionFields {
  text?: string
  tab_id?: number | null
  /** In base64. */
  image?: string
  mimeType?: string
  logged_in?: boolean
  auto?: true
  reason?: string
}

/** Fails with a sentence for the agent. */
export type Action = (call: AgentCall, args: Fields) => Promise<ActionFields>

export interface AgentCallNeeds {
  driver: PageDriver
  host: HostWindow
  /** Without a panel, the call acts in the host window. */
  panel?: Panel
  loginAsk?: BrowserLoginAskGate
  /** Ties the call to that tab, which isn't brought to the front. */
  tabId?: number
}

export type AgentCall = ReturnType<typeof createAgentCall>

export function createAgentCall(needs: AgentCallNeeds) {
  const { driver, host, panel, loginAsk, tabId } = needs

  /** Never opens a page. */
  function existingPage(): WebContents | undefined {
    const active = () => (panel ? panel.activeWebContents() : host.page())
    const page = tabId === undefined ? active() : panel?.webContentsForTabId(tabId)
    return page && !page.isDestroyed() ? page : undefined
  }

  function page(): WebContents {
    const page = existingPage()
    if (page) return usable(page)
    throw new Error(
      tabId === undefined ? NO_PAGE : 'That tab is gone. Call browser_read for fresh tab numbers.',
    )
  }

  return {
    ...needs,
    existingPage,
    page,
    /** False for a blank tab. */
    hasPage: (): boolean => isHttpUrl(existingPage()?.getURL()),

    pageToLoadInto(newTab: boolean): WebContents {
      const page = panel ? panel.activeWebContents({ create: true, newTab }) : host.ensurePage()
      if (!page) throw new Error('Tab limit reached. Close a tab or reuse an open one.')
      return usable(page)
    },

    /** While the person signs in, agents can't use the page. */
    refuseIfHeld(page: WebContents | undefined): void {
      if (page && loginAsk?.isSuspended(page))
        throw new Error('That tab is waiting for sign-in. The person has to click Done or Cancel first.')
    },

    read: async (page: WebContents, words?: string) => ({
      text: await driver.snapshotText(page, () => panel?.listTabs(), words),
    }),
  }
}

/** Models also write numbers as text. */
export function wholeNumberOf(value: unknown): number | undefined {
  const number = finiteNumber(value)
  return number !== null && Number.isInteger(number) ? number : undefined
}

/** Fails at once for a page that can never answer. */
function usable(page: WebContents): WebContents {
  if (page.isCrashed()) throw new Error('That tab crashed. Reload it in the app or open a new tab.')
  return page
}
