/** Opens, closes and orders the tabs of a surface, also those of the last start. */
import type { LoadOptions, PopUp } from '../../../../shell'
import { DEFAULT_URL, leavesSite, normalizeUrl, restorableTabUrl } from '../address'
import { MAX_TABS } from '../limits'
import type { BoardScope } from './options'
import { sanitizeSessionSnapshot } from './session'
import type { SurfaceCore } from './surfaceCore'
import { newTab, type Tab } from './tab'
import type { Views } from './views'

const MAX_CLOSED_TABS = 25

export interface OpenTabOptions extends LoadOptions {
  activate?: boolean
  /** Without it, the tab is added at the end. */
  afterActive?: boolean
  /** Only for `openHostedPindrell`: gives the tab a board's storage and script. */
  pindrell?: BoardScope
  /** Makes the tab from this window, so that its page and the opener's stay connected. */
  popUp?: PopUp
}

export function createTabStrip(core: SurfaceCore, views: Views, wire: (tab: Tab) => void) {
  const { tabs, closedTabs } = core
  const { logTelemetry, takeSession } = core.options

  /** Null when the strip is full. Text that is no address opens a blank tab. */
  function openTab(
    text?: string,
    { activate = true, afterActive, pindrell, popUp, fromOtherSite }: OpenTabOptions = {},
  ): number | null {
    const url = normalizeUrl(text) ?? DEFAULT_URL
    // Restores first, even for an engine, as the tabs from now on are saved for the next start.
    maybeRestoreSession()
    if (core.isFull) {
      logTelemetry('browser_tab_cap', { ok: false, tabCount: tabs.length, maxTabs: MAX_TABS })
      return null
    }
    const startedAt = Date.now()
    const log = (outcome: object) =>
      logTelemetry('browser_open_tab', { ...outcome, durationMs: Date.now() - startedAt })
    let tab: Tab
    try {
      tab = newTab(views.viewFor(pindrell, popUp), url, { pindrell, popUp })
    } catch (error) {
      log({ ok: false, reason: 'view_init_failed' })
      throw error
    }
    tabs.splice(afterActive && core.active ? tabs.indexOf(core.active) + 1 : tabs.length, 0, tab)
    // Gives a background page its final size.
    core.applyBoundsToTab(tab)
    wire(tab)
    if (url !== DEFAULT_URL || popUp) core.load(tab, url, { fromOtherSite })
    if (activate) makeActive(tab)
    views.scheduleSparePrewarm()
    core.emitState()
    if (url !== DEFAULT_URL) core.saveSession()
    log({ ok: true })
    return tab.id
  }

  /** For a link: opens a tab beside its page. If there is no room, the window says so. */
  function openBeside({ page }: Tab, url: string, activate: boolean, popUp?: PopUp): boolean {
    const fromOtherSite = leavesSite(page.getURL(), url)
    if (openTab(url, { afterActive: true, activate, popUp, fromOtherSite }) !== null) return true
    core.shown.noRoomSeq++
    core.emitState()
    return false
  }

  const closeTab = (id: number) =>
    core.act('close', core.tab(id), tab => {
      const index = tabs.indexOf(tab)
      const url = !tab.board && restorableTabUrl(tab.shown.url)
      if (url) rememberClosed(url, index)
      tabs.splice(index, 1)
      // Also removes the view from the window.
      tab.page.close()
      if (tab === core.active) makeActive(tabs[index] ?? tabs.at(-1))
      if (tabs.length === 0) core.shown.findOpen = false
      core.emitState()
      core.saveSession()
    })

  /** Returns to the tab before it, which has opened it. */
  function closeUnused(tab: Tab): void {
    const opener = tabs[tabs.indexOf(tab) - 1]
    if (tab === core.active && opener) makeActive(opener)
    closeTab(tab.id)
  }

  function reopenTab(): boolean {
    const closed = closedTabs.pop()
    if (!closed) return false
    const id = openTab(closed.url)
    if (id !== null) return moveTab(id, closed.index)
    // The tab can come back once there is room.
    closedTabs.push(closed)
    return false
  }

  const moveTab = (id: number, toIndex: number) =>
    core.act('move', core.tab(id), tab => {
      const [from, last] = [tabs.indexOf(tab), tabs.length - 1]
      const to = Number.isInteger(toIndex) ? Math.max(0, Math.min(last, toIndex)) : last
      if (to === from) return
      tabs.splice(to, 0, ...tabs.splice(from, 1))
      core.emitState()
      core.saveSession()
    })

  const activateTab = (id: number, { focusPage = true } = {}) =>
    core.act('activate', core.tab(id), tab => {
      makeActive(tab)
      core.emitState()
      if (focusPage) void core.offerKeyboard(tab)
      core.saveSession()
    })

  function cycleTab(delta: 1 | -1): boolean {
    if (tabs.length < 2) return tabs.length === 1
    const from = core.active ? tabs.indexOf(core.active) : 0
    return activateTab(tabs.at((from + delta) % tabs.length)!.id)
  }

  function maybeRestoreSession(): void {
    const { tabs: saved, activeIndex } = sanitizeSessionSnapshot(takeSession?.())
    // Loads the active tab first, before a dozen others.
    const [wasActive] = saved.splice(activeIndex, 1)
    const id = wasActive && openTab(wasActive.url)
    for (const { url } of saved) openTab(url, { activate: false })
    if (id) moveTab(id, activeIndex)
  }

  function makeActive(tab: Tab | undefined): void {
    core.active = tab
    core.shown.hoverUrl = ''
  }

  function rememberClosed(url: string, index: number): void {
    if (closedTabs.push({ url, index }) > MAX_CLOSED_TABS) closedTabs.shift()
  }

  return {
    openTab,
    openBeside,
    closeTab,
    closeUnused,
    reopenTab,
    moveTab,
    activateTab,
    cycleTab,
    maybeRestoreSession,
  }
}
