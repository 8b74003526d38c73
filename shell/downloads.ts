/**
 * Files that pages download. The browser saves every file in a folder of its own. When the file is complete, it is
 * moved to where the application, or the person, wants it.
 */
import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { constants } from 'node:fs'
import { copyFile, mkdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join, parse } from 'node:path'
import type { EnginePage } from './browser/engineWindows'
import { dialog } from './dialog'
import type { SaveDialogOptions } from './dialog/fileQuestion'
import { ShellEvent } from './events'
import { getPath } from './paths'
import type { WebContents } from './webContents'

type EndState = 'completed' | 'cancelled' | 'interrupted'

interface DownloadEvents {
  updated: [event: ShellEvent, state: 'progressing']
  done: [event: ShellEvent, state: EndState]
}

export interface DownloadItem extends EventEmitter<DownloadEvents> {
  getURL(): string
  /** The name that the site suggests. */
  getFilename(): string
  getReceivedBytes(): number
  /** 0 while the size isn't known. */
  getTotalBytes(): number
  getSavePath(): string
  /** These two have an effect only during `will-download`. If options but no path are set, the person is asked. */
  setSavePath(path: string): void
  setSaveDialogOptions(options: SaveDialogOptions): void
  cancel(): void
}

type Browser = EnginePage['browser']

const watched = new WeakMap<Browser, Promise<unknown>>()

/** Prepares a browser for downloads. Further calls for the same browser do nothing. */
export function watchDownloads(
  { browser, profileFolder }: EnginePage,
  ownerOfFrame: (frameId: string) => WebContents | undefined,
): Promise<unknown> {
  if (watched.has(browser)) return watched.get(browser)!
  const folder = join(profileFolder, 'Incoming')
  browser.on('Browser.downloadWillBegin', ({ guid, frameId, url, suggestedFilename }) => {
    const file = join(folder, guid)
    void download({ browser, guid, url, file, name: basename(suggestedFilename) }, ownerOfFrame(frameId))
  })
  const ready = Promise.all([
    // Incomplete files of an earlier run only take up room.
    rm(folder, { recursive: true, force: true }).catch(() => {}),
    browser.send('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: folder,
      eventsEnabled: true,
    }),
  ])
  watched.set(browser, ready)
  return ready
}

interface Incoming {
  browser: Browser
  guid: string
  url: string
  name: string
  file: string
}

async function download({ browser, guid, url, name, file }: Incoming, owner: WebContents | undefined) {
  let progress = { receivedBytes: 0, totalBytes: 0 }
  let path = ''
  let question: SaveDialogOptions | undefined
  let cancelled = false
  const item: DownloadItem = Object.assign(new EventEmitter<DownloadEvents>(), {
    getURL: () => url,
    getFilename: () => name,
    getReceivedBytes: () => progress.receivedBytes,
    getTotalBytes: () => progress.totalBytes,
    getSavePath: () => path,
    setSavePath(wanted: string) {
      path = wanted
    },
    setSaveDialogOptions(options: SaveDialogOptions) {
      question = options
    },
    cancel() {
      cancelled = true
      // If the file is complete already, it is deleted below.
      browser.send('Browser.cancelDownload', { guid }).catch(() => {})
    },
  })
  const received = new Promise<boolean>(resolve => {
    const stop = browser.on('Browser.downloadProgress', news => {
      if (news.guid !== guid) return
      progress = news
      if (news.state === 'inProgress') return void item.emit('updated', new ShellEvent(), 'progressing')
      stop()
      resolve(news.state === 'completed')
    })
  })

  const asked = new ShellEvent()
  owner?.session.emit('will-download', asked, item, owner)
  if (!owner || asked.defaultPrevented) item.cancel()
  const state = await save().catch((): EndState => 'interrupted')
  // If the file can't be deleted now, the next start does it.
  await rm(file, { force: true }).catch(() => {})
  item.emit('done', new ShellEvent(), state)

  async function save(): Promise<EndState> {
    if (!cancelled && !path && question) {
      path = owner ? await askWhere(owner, question) : ''
      if (!path) item.cancel()
    }
    const whole = await received
    if (cancelled) return 'cancelled'
    if (!whole) return 'interrupted'
    if (path) await move(file, path)
    else path = await copyToFreeName(file, join(getPath('downloads'), name))
    return 'completed'
  }
}

const asking = new WeakMap<WebContents, Promise<string>>()
const declined = new WeakSet<WebContents>()

/**
 * Asks the person where to save a file. A page may begin any number of downloads. Their questions come one after the
 * other, and "Cancel" holds for all that wait. After it, the page asks again only when the person has clicked something
 * there.
 */
function askWhere(page: WebContents, question: SaveDialogOptions): Promise<string> {
  const before = asking.get(page)
  const answer = (async () => {
    await before
    if (declined.has(page) && !page.takePress()) return ''
    const { filePath } = await dialog.showSaveDialog(question)
    if (filePath) declined.delete(page)
    else declined.add(page)
    return filePath
  })()
  asking.set(
    page,
    answer.catch(() => ''),
  )
  return answer
}

async function move(from: string, to: string) {
  await mkdir(dirname(to), { recursive: true })
  await rename(from, to).catch(() => copyWhole(from, to))
}

/** Copies a file, because it can't be moved to another disk. Until the copy is complete, it has another name. */
async function copyWhole(from: string, to: string) {
  const part = join(dirname(to), `${randomUUID()}.part`)
  try {
    await copyFile(from, part)
    await rename(part, to)
  } catch (error) {
    await rm(part, { force: true }).catch(() => {})
    throw error
  }
}

async function copyToFreeName(from: string, wanted: string): Promise<string> {
  const { dir, name, ext } = parse(wanted)
  await mkdir(dir, { recursive: true })
  for (let number = 0; ; number++) {
    const path = number === 0 ? wanted : join(dir, `${name} (${number})${ext}`)
    try {
      await copyFile(from, path, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE)
      return path
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}
