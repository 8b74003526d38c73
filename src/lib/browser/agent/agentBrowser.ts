/**
 * Carries out the `browser_*` tools: in a tab of the person's browser where there is a window, otherwise in a host
 * window. Calls aren't queued, and two may act on one page. The log gets counts and durations, never an address.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { recordOf } from '../../base/json/fields'
import type { Page } from '../../security/pages'
import { DEFAULT_URL } from '../address'
import { askLogin, click, evaluate, hover, press, scroll, type } from './actions/acting'
import { back, closeTab, forward, open } from './actions/navigating'
import { downloads, find, read, screenshot, wait } from './actions/reading'
import { type Action, type ActionFields, createAgentCall, NO_PAGE, wholeNumberOf } from './agentCall'
import type { ElementDescription } from './clickGate'
import { createHostWindow, type HostWindowOptions } from './hostWindow'
import type { BrowserLoginAskGate } from './loginAsk'
import { createPageDriver, type PageDriverOptions } from './pageDriver'
import type { AgentPanelHost } from './panelHost'
import type { BrowserToolName } from './tools/browserTools'

export type AgentBrowserOptions = HostWindowOptions &
  Partial<PageDriverOptions> & { panel?: AgentPanelHost; loginAsk?: BrowserLoginAskGate }

export type AgentCallResult = ({ ok: true } & ActionFields) | { ok: false; error: string }

interface Tool {
  run: Action
  /** What the pane shows during the call. */
  step: string
  /** The tool needs no page, and ignores `tab_id`. */
  pageless?: true
  /** Allowed on a tab in which the person is signing in. */
  duringSignIn?: true
}

const TOOLS: Record<BrowserToolName, Tool> = {
  browser_open: { run: open, step: 'opening', pageless: true },
  browser_read: { run: read, step: 'reading', duringSignIn: true },
  browser_find: { run: find, step: 'finding' },
  browser_click: { run: click, step: 'clicking' },
  browser_type: { run: type, step: 'typing' },
  browser_press: { run: press, step: 'pressing' },
  browser_scroll: { run: scroll, step: 'scrolling' },
  browser_back: { run: back, step: 'back' },
  browser_screenshot: { run: screenshot, step: 'screenshot', duringSignIn: true },
  browser_wait: { run: wait, step: 'reading' },
  browser_hover: { run: hover, step: 'clicking' },
  browser_forward: { run: forward, step: 'forward' },
  browser_close_tab: { run: closeTab, step: 'clicking' },
  browser_downloads: { run: downloads, step: 'reading', pageless: true, duringSignIn: true },
  browser_ask_login: { run: askLogin, step: 'waiting', duringSignIn: true },
  browser_eval: { run: evaluate, step: 'evaluating' },
}

export type AgentBrowser = ReturnType<typeof createAgentBrowser>

/** Creating it opens no window. */
export function createAgentBrowser(options: AgentBrowserOptions) {
  const { panel: panelHost, loginAsk, logTelemetry } = options
  const driver = createPageDriver({ sleep: pause, ...options })
  const host = createHostWindow(options)
  const callFor = (threadId?: string, tabId?: number) =>
    createAgentCall({ driver, host, loginAsk, tabId, panel: panelHost?.panelFor(threadId) })

  async function runTool(name: BrowserToolName, given: unknown, threadId?: string): Promise<AgentCallResult> {
    const [tool, args, startedAt] = [TOOLS[name], recordOf(given), Date.now()]
    const log = (outcome: object) =>
      logTelemetry?.('browser_agent_tool', { tool: name, durationMs: Date.now() - startedAt, ...outcome })
    const namesTab = panelHost && !tool.pageless && args.tab_id != null
    const call = callFor(threadId, namesTab ? wholeNumberOf(args.tab_id) : undefined)
    const ends = [host.keepOpen(), call.panel?.begin(tool.step)]
    try {
      if (!tool.pageless && !namesTab && !call.hasPage()) {
        log({ ok: false, durationMs: 0, noPage: true })
        return refuse(NO_PAGE)
      }
      if (!tool.duringSignIn) call.refuseIfHeld(call.existingPage())
      const fields = await tool.run(call, args)
      log({ ok: true })
      return { ok: true, ...fields }
    } catch (error) {
      log({ ok: false })
      return refuse(messageOf(error))
    } finally {
      for (const end of ends) end?.()
    }
  }

  return {
    /** Never fails. It acts in the window that holds the chat `threadId`. */
    call: async (name: string, args?: unknown, { threadId = '' } = {}): Promise<AgentCallResult> =>
      Object.hasOwn(TOOLS, name)
        ? runTool(name as BrowserToolName, args, threadId)
        : refuse(`Unknown browser tool: ${name}`),

    /** Exactly that element, or the focused one without `ref`. Fails when the page can't be asked. */
    async describe(ref?: unknown): Promise<ElementDescription> {
      const call = callFor()
      return call.hasPage() ? driver.describe(call.page(), ref) : { missing: true }
    },

    // These concern only the host window, never a tab.
    ownsWebContents: (page: Page): boolean => page === host.page(),
    currentUrl: (): string => host.page()?.getURL() ?? '',
    /** The address that `allowNavigation` refused last. Returned only once. */
    takeBlockedNavigation: host.takeBlockedNavigation,
    destroy: host.destroy,
    async clear(): Promise<void> {
      const page = host.page()
      // `currentUrl` tells whether it worked.
      if (page) await driver.load(page, DEFAULT_URL).catch(() => {})
    },
  }
}
