/** Operations on a tab's page. Without an id they use the active tab. */
import { mkdir } from 'node:fs/promises'
import { succeeds } from '../../base/async/outcomes'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { textOf } from '../../base/json/fields'
import { normalizeUrl, siteOf } from '../address'
import { resolveDownloadPath, sanitizeDownloadName } from './downloadPaths'
import type { SurfaceCore } from './surfaceCore'

const LONGEST_FIND_TEXT = 512

export function createPageTools(core: SurfaceCore) {
  const { clipboard, getDownloadsDir, logTelemetry } = core.options

  const find = (
    id: number,
    text: string,
    { forward, findNext }: { forward?: boolean; findNext?: boolean } = {},
  ) =>
    core.act('find', core.tab(id), ({ page, shown }) => {
      shown.findText = textOf(text).slice(0, LONGEST_FIND_TEXT)
      if (shown.findText) {
        core.shown.findOpen = true
        page.findInPage(shown.findText, { forward: forward !== false, findNext: findNext === true })
      } else {
        shown.findResult = null
        page.stopFindInPage('clearSelection')
      }
      core.emitState()
    })

  /** Keeps the search text, for the next match. */
  function closeFind(id?: number): true {
    const tab = core.tabOrActive(id)
    if (tab) tab.shown.findResult = null
    tab?.page.stopFindInPage('clearSelection')
    if (tab?.isAttached && core.shown.findOpen) tab.page.focus()
    core.shown.findOpen = false
    core.emitState()
    return true
  }

  async function copyPageUrl(id?: number): Promise<boolean> {
    const url = normalizeUrl(core.tabOrActive(id)?.shown.url)
    if (!url || !(await succeeds(clipboard.writeText(url)))) return false
    core.shown.copiedSeq++
    core.emitState()
    return true
  }

  const muteTab = (id: number | undefined, muted: boolean) =>
    core.act('mute', core.tabOrActive(id), ({ page, shown }) => {
      page.setAudioMuted(muted)
      shown.muted = muted
      core.emitState()
    })

  function printPage(id?: number): boolean {
    const tab = core.tabOrActive(id)
    if (!tab) return false
    tab.page.print()
    logTelemetry('browser_print', { ok: true })
    return true
  }

  /** Saves into the downloads folder without asking. */
  async function savePageAsPdf(id?: number): Promise<boolean> {
    const tab = core.tabOrActive(id)
    if (!tab) return false
    const name = sanitizeDownloadName(tab.shown.title || siteOf(tab.shown.url) || 'page')
    const target = resolveDownloadPath(getDownloadsDir(), `${name}.pdf`)
    if (!target) return false
    const ok = await succeeds(
      tab.page.printToPDF({}).then(async pdf => {
        if (pdf.length === 0) throw new Error('The page gave no PDF.')
        await mkdir(getDownloadsDir(), { recursive: true })
        await writeFileAtomic(target.path, pdf)
      }),
    )
    target.release()
    logTelemetry('browser_save_pdf', { ok })
    return ok
  }

  function openDevtools(id?: number): boolean {
    const tab = core.tabOrActive(id)
    tab?.page.openDevTools()
    return tab !== undefined
  }

  return { find, closeFind, copyPageUrl, muteTab, printPage, savePageAsPdf, openDevtools }
}
