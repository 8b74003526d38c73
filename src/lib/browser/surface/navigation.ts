/** Sends a tab to an address. Its page's events report the result. */
import { isLocalPathInput, normalizeUrl } from '../address'
import { MAX_URL_LEN } from '../limits'
import type { SurfaceCore } from './surfaceCore'

export function createNavigation(core: SurfaceCore) {
  function navigateRefusalReason(id: number, text: string) {
    if (!core.tab(id)) return 'no_tab'
    if (isLocalPathInput(String(text ?? '').trim())) return 'local_path'
    return normalizeUrl(text) ? null : 'rejected_url'
  }

  function navigate(id: number, text: string): boolean {
    const startedAt = Date.now()
    const [tab, url] = [core.tab(id), normalizeUrl(text)]
    if (tab && url) {
      Object.assign(tab.shown, { url: url.slice(0, MAX_URL_LEN), loading: true, loadError: null })
      tab.focusOnCommit = true
      core.load(tab, url)
      core.emitState()
    }
    const reason = navigateRefusalReason(id, text) ?? undefined
    core.options.logTelemetry('browser_navigate', { ok: !reason, durationMs: Date.now() - startedAt, reason })
    return !reason
  }

  const step = (way: 'goBack' | 'goForward') => (id: number) =>
    core.act('history', core.tab(id), tab => {
      tab.page.navigationHistory[way]()
      tab.focusOnCommit = true
    })

  const reload = (id: number, ignoreCache = false) =>
    core.act('reload', core.tab(id), ({ page, shown }) => {
      if (ignoreCache) page.reloadIgnoringCache()
      else page.reload()
      Object.assign(shown, { crashed: false, loadError: null })
      core.emitState()
    })

  const stop = (id: number) =>
    core.act('stop', core.tab(id), ({ page, shown }) => {
      page.stop()
      shown.loading = false
      core.emitState()
    })

  return {
    navigate,
    navigateRefusalReason,
    goBack: step('goBack'),
    goForward: step('goForward'),
    reload,
    stop,
  }
}
