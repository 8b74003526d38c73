/** Keeps a tab's record in step with its page, and decides what the page may start by itself. */
import type { ShellEvent } from '../../../../shell'
import { isHttpUrl } from '../../base/text/webAddress'
import { DEFAULT_URL, normalizeUrl, webAddressOf } from '../address'
import { MAX_TITLE_LEN, MAX_URL_LEN } from '../limits'
import { resolveBrowserShortcut, resolveMouseNavButton } from '../shortcuts'
import type { Operations } from './browserSurface'
import { showContextMenu } from './contextMenu'
import { dispatchBrowserShortcut } from './shortcutActions'
import type { SurfaceCore } from './surfaceCore'
import { type Tab, takeAddressBack } from './tab'

const ABORTED = -3
const LONGEST_FAILED_URL = 8192

export function wireWebContentsEvents(
  core: SurfaceCore,
  surface: Operations,
  tab: Tab,
  applyOriginZoom: (tab: Tab) => void,
  closeUnused: (tab: Tab) => void,
): void {
  const { page, shown } = tab
  const { historyStore, logTelemetry, platform } = core.options
  const incidentWindow = `${process.pid}.${page.id}`
  /** Set while the view shows the engine's error page, which retries by itself and reports no second failure. */
  let failure: number | null = null

  function change(fields: Partial<Tab['shown']>): void {
    Object.assign(shown, fields)
    core.emitState()
  }
  const navFlags = () => ({
    canGoBack: page.navigationHistory.canGoBack(),
    canGoForward: page.navigationHistory.canGoForward(),
  })

  /** A page that goes away under the pointer doesn't report leaving the link. */
  function forgetHover(): void {
    if (tab === core.active) core.shown.hoverUrl = ''
  }

  function arrive(url: string): void {
    forgetHover()
    change({ url: url.slice(0, MAX_URL_LEN), loadError: null, ...navFlags() })
    if (tab.focusOnCommit) void core.offerKeyboard(tab)
    tab.focusOnCommit = false
    core.saveSession()
  }

  page.on('did-navigate', (_event, url) => {
    tab.isBlank = !isHttpUrl(url)
    if (tab.isBlank) {
      // While the first address is awaited, this is only the new view's empty page.
      if (!tab.isAwaited) takeAddressBack(tab)
      return core.emitState()
    }
    failure = null
    tab.isAwaited = false
    // Read here, as the title's event may come earlier or never.
    const title = page.getTitle().slice(0, MAX_TITLE_LEN)
    Object.assign(shown, { url, title, crashed: false, audible: false, findResult: null })
    void historyStore.record(url, title)
    applyOriginZoom(tab)
    arrive(url)
  })
  page.on('did-navigate-in-page', (_event, url, isMainFrame) => isMainFrame && isHttpUrl(url) && arrive(url))
  page.on('page-title-updated', (_event, title) => {
    if (failure !== null) return
    void historyStore.noteTitle(page.getURL(), title)
    change({ title: title.slice(0, MAX_TITLE_LEN) })
  })
  page.on('did-start-loading', () => change({ loading: true }))
  page.on('did-stop-loading', () => change({ loading: false, loadError: failure, ...navFlags() }))
  page.on('did-fail-load', (_event, code, _description, url, isMainFrame) => {
    if (!isMainFrame || code === ABORTED) return
    failure = code
    tab.focusOnCommit = false
    forgetHover()
    const failedWebUrl = isHttpUrl(url) && url.length <= LONGEST_FAILED_URL ? url : undefined
    change({ loading: false, loadError: code, failedWebUrl, title: '', ...navFlags() })
    logTelemetry('browser_load_failed', { errorCode: code })
  })

  page.on('render-process-gone', (_event, { reason, exitCode }) => {
    forgetHover()
    change({ loading: false, crashed: true })
    logTelemetry('browser_tab_gone', { incidentWindow, reason, exitCode })
  })
  page.on('unresponsive', () => {
    change({ loading: false, unresponsive: true })
    logTelemetry('browser_tab_gone', { incidentWindow, reason: 'unresponsive', exitCode: null })
  })
  page.on('responsive', () => {
    if (shown.unresponsive) logTelemetry('native_view_responsive', { view: 'browser', incidentWindow })
    change({ unresponsive: false })
  })

  page.on('update-target-url', (_event, url) => {
    const hoverUrl = url.slice(0, MAX_URL_LEN)
    if (tab !== core.active || hoverUrl === core.shown.hoverUrl) return
    core.shown.hoverUrl = hoverUrl
    core.emitState()
  })
  page.on('audio-state-changed', ({ audible }) => audible !== shown.audible && change({ audible }))
  page.on('found-in-page', (_event, { matches, activeMatchOrdinal: ordinal }) => {
    // The result may arrive after the search was cleared.
    if (shown.findText) change({ findResult: { matches, ordinal } })
  })

  const keepOnTheWeb = (event: ShellEvent, url: string) => webAddressOf(url) || event.preventDefault()
  page.on('will-navigate', keepOnTheWeb)
  page.on('will-redirect', keepOnTheWeb)
  page.setWindowOpenHandler(({ url, disposition, afterPress, popUp }) => {
    // A board has its own storage, which no other tab gets.
    const kept = tab.board ? undefined : popUp
    // Some pages open an empty window on a press, and ask their server for its address afterwards.
    const isSafe = normalizeUrl(url) || (kept && url === DEFAULT_URL)
    const refusal = !isSafe ? 'unsafe_url' : !afterPress ? 'unasked' : undefined
    if (refusal) logTelemetry('browser_popup', { ok: false, reason: refusal })
    if (refusal || !core.tabs.includes(tab)) return { action: 'deny' }
    const activate = disposition !== 'background-tab' && tab === core.active
    return { action: surface.openBeside(tab, url, activate, kept) && kept ? 'allow' : 'deny' }
  })
  page.on('close', () => {
    const hadKeyboard = tab.isAttached
    closeUnused(tab)
    if (!hadKeyboard) return
    // The keyboard's focus would disappear with the page.
    core.options.getWindow().webContents.focus()
    if (core.active) void core.offerKeyboard(core.active)
  })

  page.on('context-menu', (_event, target) => showContextMenu(core, surface, tab, target))
  page.on('before-input-event', (_event, input) => {
    const action = resolveBrowserShortcut(input, platform)
    if (action) dispatchBrowserShortcut(core, surface, tab, action)
  })
  page.on('before-mouse-event', (_event, input) => {
    const action = resolveMouseNavButton(input)
    if (action) dispatchBrowserShortcut(core, surface, tab, action)
  })
}
