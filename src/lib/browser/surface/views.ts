/** Makes the views of tabs, and keeps one ready while the browser is in use. */
import type { PopUp, WebContentsView, WebPreferences } from '../../../../shell'
import { MINUTE_MS } from '../../base/durations'
import { leavingKeys, withheldKeys } from '../shortcuts'
import { plainChromeUserAgent } from '../userAgent'
import type { BoardScope } from './options'
import type { SurfaceCore } from './surfaceCore'

const SPARE_IDLE_MS = 3 * MINUTE_MS

export type Views = ReturnType<typeof createViews>

export function createViews(core: SurfaceCore) {
  const { createView, platform, prewarm, hostedBoard } = core.options
  let spare: WebContentsView | undefined
  let timer: NodeJS.Timeout | undefined

  function makeLockedView(board?: BoardScope, popUp?: PopUp): WebContentsView {
    const webPreferences: WebPreferences = {
      ...(board && hostedBoard?.hostedPreferences(board)),
      withheldKeys: withheldKeys(platform),
      leavingKeys: leavingKeys(platform),
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      webSecurity: true,
    }
    const view = createView(webPreferences, popUp)
    const page = view.webContents
    if (board) hostedBoard?.configureHostedSession(page.session, board)
    const userAgent = plainChromeUserAgent(page.getUserAgent())
    if (userAgent !== page.getUserAgent()) page.setUserAgent(userAgent)
    return view
  }

  function takeSpare(): WebContentsView | undefined {
    const view = spare
    clearTimeout(timer)
    spare = timer = undefined
    return view?.webContents.isDestroyed() ? undefined : view
  }

  const clearSpareView = () => takeSpare()?.webContents.close()

  function armSpareIdle(): void {
    const isInUse = () => core.shown.visible && core.tabs.length > 0
    timer = setTimeout(() => (isInUse() ? armSpareIdle() : clearSpareView()), SPARE_IDLE_MS).unref()
  }

  function makeSpare(): void {
    timer = undefined
    if (core.isFull) return
    try {
      spare = makeLockedView()
      armSpareIdle()
    } catch {
      // The next tab tries again and reports the failure.
    }
  }

  return {
    viewFor: (board?: BoardScope, popUp?: PopUp): WebContentsView =>
      (!board && !popUp && takeSpare()) || makeLockedView(board, popUp),
    scheduleSparePrewarm(): void {
      if (prewarm && !core.isDestroyed) timer ??= setTimeout(makeSpare).unref()
    },
    clearSpareView,
  }
}
