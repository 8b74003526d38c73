/** The downloads of a surface's tabs. The window learns only names; the paths stay here. */
import { access } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import type { DownloadItem, Session, WebContents } from '../../../../shell'
import type { BrowserDownloadItem } from '../../../types'
import { resolveDownloadPath, sanitizeDownloadName } from './downloadPaths'
import type { SurfaceCore } from './surfaceCore'
import { type Tab, takeAddressBack } from './tab'

const MAX_DOWNLOADS_KEPT = 10

type Outcome = { ok: true } | { ok: false; reason: 'not_found' | 'missing' | 'error' }

/** A storage session allows one hook, whatever the number of windows. It passes a download to the owner of its page. */
const hooked = new WeakSet<Session>()
const owners = new WeakMap<WebContents, (item: DownloadItem) => void>()

/** `closeUnused` closes a tab that a link opened only for a download. */
export function createDownloads(core: SurfaceCore, closeUnused: (tab: Tab) => void) {
  const { downloads, options } = core
  const savedPaths = new WeakMap<BrowserDownloadItem, string>()
  let lastId = 0

  function claimDownloads(tab: Tab): void {
    const { session } = tab.page
    owners.set(tab.page, item => handleWillDownload(tab, item))
    if (!hooked.has(session)) session.on('will-download', (_event, item, page) => owners.get(page)?.(item))
    hooked.add(session)
  }

  function handleWillDownload(tab: Tab, item: DownloadItem): void {
    const fileName = sanitizeDownloadName(item.getFilename())
    const release = chooseTarget(item, fileName)
    const download = list({
      id: ++lastId,
      fileName,
      state: 'in_progress',
      receivedBytes: 0,
      totalBytes: item.getTotalBytes(),
      canOpen: false,
      folderName: '',
    })
    const noteProgress = () =>
      Object.assign(download, { receivedBytes: item.getReceivedBytes(), totalBytes: item.getTotalBytes() })
    item.on('updated', noteProgress)
    item.once('done', (_event, state) => {
      release?.()
      noteProgress().state = state
      const path = item.getSavePath()
      if (state === 'completed' && path) {
        savedPaths.set(download, path)
        const [fileName, folderName] = [sanitizeDownloadName(basename(path)), basename(dirname(path))]
        Object.assign(download, { fileName, folderName, canOpen: true })
      }
      options.logTelemetry('browser_download', { ok: state === 'completed' })
      core.emitState()
    })
    takeAddressBack(tab)
    if (tab.isAwaited || tab.isBlank) closeUnused(tab)
    core.emitState()
    core.saveSession()
  }

  /** Returns the function that releases the path. */
  function chooseTarget(item: DownloadItem, fileName: string) {
    const free = resolveDownloadPath(options.getDownloadsDir(), fileName)
    if (options.promptSaveLocation) {
      free?.release()
      item.setSaveDialogOptions({ defaultPath: free?.path ?? fileName })
    } else if (free) {
      item.setSavePath(free.path)
      return free.release
    }
  }

  function list(download: BrowserDownloadItem): BrowserDownloadItem {
    const oldestEnded = downloads.findIndex(({ state }) => state !== 'in_progress')
    if (downloads.push(download) > MAX_DOWNLOADS_KEPT && oldestEnded >= 0) downloads.splice(oldestEnded, 1)
    return download
  }

  async function runDownloadAction(id: number, action: (path: string) => unknown): Promise<Outcome> {
    const download = downloads.find(download => download.id === id)
    const path = download && savedPaths.get(download)
    if (!path) return { ok: false, reason: 'not_found' }
    if (await access(path).catch(() => 'gone')) return { ok: false, reason: 'missing' }
    return (await action(path)) ? { ok: false, reason: 'error' } : { ok: true }
  }

  return {
    claimDownloads,
    openDownload: (id: number) => runDownloadAction(id, options.openDownloadFile),
    revealDownload: (id: number) => runDownloadAction(id, options.revealDownloadFile),
  }
}
