/**
 * The browser of one window. It owns a view for each tab and lays the active one over the area that the window's page
 * reports. That page never touches web content: it draws the pane from the state that is pushed after every change.
 */
import type { Rectangle, WebContents } from '../../../../shell'
import type { BrowserSurfaceState } from '../../../types'
import type { Page } from '../../security/pages'
import { createDownloads } from './downloads'
import { createNavigation } from './navigation'
import type { BoardScope, SurfaceOptions } from './options'
import { wireWebContentsEvents } from './pageEvents'
import { createPageTools } from './pageTools'
import { type ActionFamily, SurfaceCore } from './surfaceCore'
import { hasPage } from './tab'
import { createTabStrip } from './tabStrip'
import { createViews } from './views'
import { createZoom } from './zoom'

// biome-ignore format: a list of words
const VALID_AGENT_STEPS = [
  'opening', 'reading', 'finding', 'clicking', 'typing', 'pressing', 'scrolling', 'back', 'forward', 'screenshot',
  'waiting', 'evaluating',
]

/** What a page's menus and keys can trigger. */
export type Operations = Omit<ReturnType<typeof createTabStrip>, 'maybeRestoreSession' | 'closeUnused'> &
  ReturnType<typeof createNavigation> &
  ReturnType<typeof createPageTools> &
  Pick<ReturnType<typeof createZoom>, 'zoom'>

export type BrowserSurface = ReturnType<typeof createBrowserSurface>

export function createBrowserSurface(options: SurfaceOptions) {
  const core = new SurfaceCore(options)
  const views = createViews(core)
  const { zoom, applyOriginZoom } = createZoom(core)
  const { claimDownloads, openDownload, revealDownload } = createDownloads(core, tab => closeUnused(tab))
  const { maybeRestoreSession, closeUnused, ...strip } = createTabStrip(core, views, tab => {
    wireWebContentsEvents(core, operations, tab, applyOriginZoom, closeUnused)
    claimDownloads(tab)
    applyOriginZoom(tab)
  })
  const operations: Operations = { ...strip, ...createNavigation(core), ...createPageTools(core), zoom }
  /** Stays true while something covers the panel. */
  let isPanelOpen = false

  /** Finds or opens the board of a cloud project, and leaves showing it to the window. */
  function openHostedPindrell(scope: BoardScope) {
    const url = options.hostedBoard?.address
    if (!url) throw new Error('Could not open the cloud whiteboard. Try again.')
    const boards = () => core.tabs.filter(({ board }) => board?.projectId === scope.projectId)
    for (const { id, board } of boards()) if (board?.partition !== scope.partition) strip.closeTab(id)
    const [known] = boards()
    if (known && (known.shown.url !== url || !hasPage(known))) operations.navigate(known.id, url)
    const id = known?.id ?? strip.openTab(url, { activate: false, pindrell: scope })
    return id === null
      ? ({ ok: false, reason: 'tab_cap' } as const)
      : ({ ok: true, id, created: !known, url } as const)
  }

  return {
    ...operations,
    openHostedPindrell,
    openDownload,
    revealDownload,
    /** Why the last operation of this family returned false. */
    actionFailureReason: (family: ActionFamily): string | null => core.failures.get(family) ?? null,

    getState: () => core.getState(),
    onState(listener: (state: BrowserSurfaceState) => void): () => void {
      core.listeners.add(listener)
      return () => core.listeners.delete(listener)
    },

    getActiveWebContents: (): WebContents | null => core.active?.page ?? null,
    getTabWebContents: (id: number): WebContents | null => core.tab(id)?.page ?? null,
    tabIdOf: (page: Page): number | undefined => core.tabs.find(tab => tab.page === page)?.id,

    setBounds: (rectangle: Rectangle) => core.setBounds(rectangle),
    isVisible: () => core.shown.visible,
    setVisible(visible: boolean, restoreSession = false, panelOpen = visible || restoreSession): void {
      core.shown.visible = visible
      isPanelOpen = panelOpen
      if (!visible) core.shown.hoverUrl = ''
      if (visible || restoreSession) maybeRestoreSession()
      if (visible) views.scheduleSparePrewarm()
      core.emitState()
    },

    reloadFromMenu(ignoreCache: boolean): boolean {
      if (isPanelOpen && core.shown.visible && core.active) operations.reload(core.active.id, ignoreCache)
      return isPanelOpen
    },

    setAgentActive(agentActive: boolean, step = ''): void {
      const agentStep = agentActive && VALID_AGENT_STEPS.includes(step) ? step : ''
      if (agentActive === core.shown.agentActive && agentStep === core.shown.agentStep) return
      Object.assign(core.shown, { agentActive, agentStep })
      core.emitState()
    },

    destroyAll(): void {
      core.isDestroyed = true
      views.clearSpareView()
      for (const { id } of [...core.tabs]) strip.closeTab(id)
      core.closedTabs.length = core.downloads.length = 0
      core.listeners.clear()
    },
  }
}
