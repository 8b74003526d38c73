/** Decides in which window's browser an agent's call acts, shows that browser, and marks it as busy. */
import { setTimeout as pause } from 'node:timers/promises'
import type { WebContents } from '../../../../shell'
import type { BrowserSurface } from '../surface/browserSurface'
import type { ListedTab } from './formatSnapshot'

const REVEAL_TIMEOUT_MS = 1500
const REVEAL_POLL_MS = 50

export interface PanelHostNeeds<Window> {
  /** Only the application's own open windows. */
  listWindows(): Window[]
  focusedWindow(): Window | null
  ownerWindowFor(threadId: string): Window | undefined
  /** Makes the window's browser when it has none yet. */
  surfaceFor(window: Window): BrowserSurface
  showsSurface(window: Window): boolean
  requestOpen(window: Window): void
}

export type AgentPanelHost = ReturnType<typeof createAgentPanelHost>
export type Panel = ReturnType<typeof createPanel>

export function createAgentPanelHost<Window>(needs: PanelHostNeeds<Window>) {
  const panels = new WeakMap<BrowserSurface, Panel>()

  function pickWindow(threadId: string): Window | undefined {
    const windows = needs.listWindows()
    const [owner, focused] = [threadId && needs.ownerWindowFor(threadId), needs.focusedWindow()]
    const focusedFirst = [...windows.filter(window => window === focused), ...windows]
    return (
      windows.find(window => window === owner) ?? focusedFirst.find(needs.showsSurface) ?? focusedFirst[0]
    )
  }

  return {
    /** Called once for each call, which so stays in its window. Undefined without a window. */
    panelFor(threadId = ''): Panel | undefined {
      try {
        const window = pickWindow(threadId)
        if (!window) return undefined
        const surface = needs.surfaceFor(window)
        if (!panels.has(surface))
          panels.set(
            surface,
            createPanel(surface, () => needs.requestOpen(window)),
          )
        return panels.get(surface)
      } catch {
        // The window is just closing.
        return undefined
      }
    },
  }
}

/** A window's browser for agents. It never takes the keyboard from the person. */
function createPanel(surface: BrowserSurface, requestOpen: () => void) {
  const running = new Set<{ step: string }>()
  const showStep = () => surface.setAgentActive(running.size > 0, [...running].at(-1)?.step)
  const reveal = () => surface.isVisible() || requestOpen()

  return {
    webContentsForTabId: surface.getTabWebContents,
    closeTab: surface.closeTab,
    activeTabId: () => surface.getState().activeTabId,
    downloads: () => surface.getState().downloads ?? [],

    /** Null without a tab, or without room for the requested one. */
    activeWebContents({ create = false, newTab = false } = {}): WebContents | null {
      const needsTab = newTab || (create && !surface.getActiveWebContents())
      // The restored tabs of the last start may fill the strip.
      if (needsTab && surface.openTab() === null && newTab) return null
      const page = surface.getActiveWebContents()
      if (page) reveal()
      return page
    },

    switchTab(number: number): boolean {
      const tab = surface.getState().tabs[number - 1]
      if (!tab || !surface.activateTab(tab.id, { focusPage: false })) return false
      reveal()
      return true
    },

    listTabs(): ListedTab[] {
      const { tabs, activeTabId } = surface.getState()
      return tabs.map(({ id, title, url }, at) => ({
        number: at + 1,
        id,
        active: id === activeTabId,
        title,
        url,
      }))
    },

    async waitVisible(): Promise<void> {
      for (let waited = 0; waited < REVEAL_TIMEOUT_MS && !surface.isVisible(); waited += REVEAL_POLL_MS)
        await pause(REVEAL_POLL_MS)
    },

    /** Shows the latest running step. Returns the function that ends this one. */
    begin(step: string): () => void {
      const action = { step }
      running.add(action)
      showStep()
      return () => {
        running.delete(action)
        showStep()
      }
    },
  }
}
