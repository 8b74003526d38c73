/** Reloads the window's page, and waits for it. */
import type { WebContents } from '../../../../shell'
import { within } from '../../base/async/within'
import type { SelfTestRun } from './driver'
import { pageCode } from './pageCode'

const LOAD_PATIENCE_MS = 15_000

/** A window starts in the team's view, which has no list of chats. */
export async function showChatList({ window, inPage }: SelfTestRun): Promise<void> {
  const { changed } = await inPage(pageCode()('beginWithChats'))
  if (changed) await reloadPage(window.webContents)
}

export class LoadFailure extends Error {
  constructor(readonly details: { errorCode: number; errorDescription: string; validatedURL: string }) {
    super(`The page could not be loaded: ${details.errorDescription}`)
  }
}

export function reloadPage(page: WebContents, { ignoreCache = false } = {}): Promise<void> {
  const loaded = nextLoad(page)
  if (ignoreCache) page.reloadIgnoringCache()
  else page.reload()
  return loaded
}

/** For a driver that may have started early. Continues even if loading fails. */
export async function untilLoaded(page: WebContents, patienceMs = LOAD_PATIENCE_MS): Promise<void> {
  // A page that hasn't started loading has no address.
  if (page.isLoading() || !page.getURL()) await within(patienceMs, nextLoad(page)).catch(() => {})
}

const nextLoad = (page: WebContents) =>
  new Promise<void>((resolve, reject) => {
    page.once('did-finish-load', resolve)
    page.once('did-fail-load', (_event, errorCode, errorDescription, validatedURL) =>
      reject(new LoadFailure({ errorCode, errorDescription, validatedURL })),
    )
  })
