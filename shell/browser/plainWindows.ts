/**
 * Windows for a browser that can't host views: each is one page, without tabs or address bar. A view is a window of its
 * own, laid over its place, and every partition but the default one has a browser of its own.
 */
import { EventEmitter } from 'node:events'
import { SHELL_ORIGIN } from '../addresses'
import { evaluate } from '../evaluate'
import type { Point, Rectangle } from '../geometry'
import {
  createFarewell,
  type EnginePage,
  type EngineWindow,
  firstDocument,
  lookInAddress,
  type OpenWindow,
  openFromPage,
  placeWindow,
  type WindowRequest,
} from './engineWindows'
import type { ProtocolPipe, ProtocolSession } from './protocolPipe'
import type { Target, Targets } from './targets'

export interface PlainWindowsNeeds {
  pipe: ProtocolPipe
  targets: Targets
  profileFolder: string
  headless: boolean
  /** Starts the browser's program again, which opens a window in the running browser. */
  startAgain: (address: string) => void
  openInPartition: (partition: string, request: WindowRequest) => Promise<EngineWindow>
}

export function plainWindows(needs: PlainWindowsNeeds): OpenWindow {
  const { pipe, targets, profileFolder, headless, startAgain, openInPartition } = needs
  const open = new Set<ProtocolSession>()
  return openWindow

  async function openWindow({ partition, ...request }: WindowRequest): Promise<EngineWindow> {
    if (partition) return openInPartition(partition, request)
    const target = await targets.open((token, arrived) =>
      askForWindow(`${SHELL_ORIGIN}/?window=${token}${lookInAddress(request)}`, request, arrived),
    )
    const { page, targetId, closed, close } = target
    open.add(page)
    void closed.then(() => open.delete(page))
    const { windowId } = await pipe.send('Browser.getWindowForTarget', { targetId })
    const window: EngineWindow = {
      page,
      browser: pipe,
      windowId,
      events: new EventEmitter(),
      tellsOfClosing: false,
      closed,
      farewell: createFarewell(() => page),
      // Here the browser itself tells the page that it closes.
      close,
      setTitle: title => evaluate(page, `document.title = ${JSON.stringify(title)}`),
      // A plain window shows nothing behind its page.
      setBackground: async () => {},
      ownPage: async () => pageOf(target),
      openView: async partition => viewOver(window, await openWindow({ partition })),
    }
    await Promise.all([request.bounds && placeWindow(window, request.bounds), firstDocument(page, closed)])
    return window
  }

  async function askForWindow(url: string, { bounds = {} }: WindowRequest, arrived: Promise<unknown>) {
    const { x: left, y: top, width, height } = bounds
    if (headless) return pipe.send('Target.createTarget', { url, newWindow: true, left, top, width, height })
    if (await openFromPage(open, url, bounds, arrived)) return
    startAgain(url)
  }

  function pageOf(target: Target): EnginePage {
    const { page } = target
    const fillsWindow = async () => {}
    return {
      ...target,
      browser: pipe,
      session: pipe.session,
      profileFolder,
      asksForPermissions: false,
      place: fillsWindow,
      show: fillsWindow,
      hide: fillsWindow,
      focus: () => page.send('Page.bringToFront'),
      withKeyboard: send => send(),
      reload: ignoreCache => page.send('Page.reload', { ignoreCache }),
      // The protocol has neither zoom nor mute, so the document itself is changed.
      setZoom: factor => evaluate(page, `document.documentElement.style.zoom = ${factor}`),
      setMuted: muted =>
        evaluate(
          page,
          `for (const media of document.querySelectorAll('audio, video')) media.muted = ${muted}`,
        ),
      capture: async () => (await page.send('Page.captureScreenshot')).data,
    }
  }

  async function viewOver(parent: EngineWindow, window: EngineWindow): Promise<EnginePage> {
    const { browser, windowId } = window
    let bounds: Rectangle | undefined
    let shown = false
    void parent.closed.then(window.close)
    await arrange()
    return {
      ...(await window.ownPage('')),
      place(wanted) {
        bounds = wanted
        return arrange()
      },
      show() {
        shown = true
        return arrange()
      },
      hide() {
        shown = false
        return arrange()
      },
    }

    async function arrange() {
      const corner = (await evaluate(parent.page, CONTENT_CORNER)) as Point
      if (!shown && !headless)
        return browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
      return placeWindow(window, bounds ? { ...bounds, x: corner.x + bounds.x, y: corner.y + bounds.y } : {})
    }
  }
}

const CONTENT_CORNER = '({ x: screenX, y: screenY + outerHeight - innerHeight })'
