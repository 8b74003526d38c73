/**
 * Windows that hold their pages as views: each is the host page of the isolated app (shell/host), and every page in
 * it, the application's own too, a controlled frame. To the sites in them they are tabs like any other.
 */
import { EventEmitter } from 'node:events'
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import { EMPTY_PAGE } from '../addresses'
import { playKeys, typingPaused } from '../dialog/typing'
import { evaluate } from '../evaluate'
import { ShellEvent } from '../events'
import {
  createFarewell,
  type EnginePage,
  type EngineWindow,
  firstDocument,
  lookInAddress,
  openFromPage,
  type PopUp,
  placeWindow,
  type WindowRequest,
} from './engineWindows'
import { HOST_APP, hostTitle } from './hostApp'
import type { PopUps } from './popUps'
import type { ProtocolPipe, ProtocolSession } from './protocolPipe'
import { gone, newToken, type Target, type Targets } from './targets'

export interface HostedWindowsNeeds {
  pipe: ProtocolPipe
  targets: Targets
  popUps: PopUps
  profileFolder: string
}

/** What the host page reports, after the id of the view that it is about. */
type News =
  | ['focus', focused: boolean]
  | ['permission', request: number, name: string, origin: string]
  | ['pop-up', url: string, inBackground: boolean, number: number]
  | ['close']
  | ['audible', audible: boolean]

const TELL = 'tellShell'
const DEFAULT_PARTITION = 'persist:default'
/** How long a view may take to notice that it has got the focus. */
const FOCUS_PATIENCE_MS = 1000
/** How long keys for a view wait while the person is typing. */
const TYPING_PATIENCE_MS = 8000

/**
 * How long a window that a listener keeps open may still change its mind: the listener may only want to look first, and
 * close it a moment later. The browser's own quit, as when the person logs out of a Mac, asks window after window and
 * stops at the first that stays open.
 */
const SECOND_THOUGHT_MS = 500

/** If the host window that the browser was told to open at its start isn't there by now, it won't come. */
const STARTING_MS = 10_000

/** Tokens by which we recognise a new host and the page that it opens by itself. */
export interface HostTokens {
  host: string
  ownPage: string
}

export const newHostTokens = (): HostTokens => ({ host: newToken(), ownPage: newToken() })

export function hostAddress(
  { host, ownPage }: HostTokens,
  way: string,
  { title = '', backgroundColor, partition }: WindowRequest,
): string {
  const asked = new URLSearchParams({ host: `${host}-${way}` })
  // Only a dialog's window has no page of its own, and no partition.
  if (partition !== undefined)
    for (const value of [ownPage, partition || DEFAULT_PARTITION, EMPTY_PAGE]) asked.append('own', value)
  return `${HOST_APP}?${asked}${lookInAddress({ title: hostTitle(title), backgroundColor })}`
}

/** A view that its host opens by itself. */
interface OwnPage {
  id: string
  partition: string
  target: Promise<Target>
}

export function hostedWindows(needs: HostedWindowsNeeds) {
  const { pipe, targets } = needs
  const hosts = new Set<ProtocolSession>()
  /** Settles when the window that was asked for last is there. */
  let latest: Promise<unknown> = Promise.resolve()
  return { open, started }

  async function open(request: WindowRequest): Promise<EngineWindow> {
    const tokens = newHostTokens()
    const ownPage = expectOwnPage(tokens, request)
    const host = targets.open(async (_token, arrived) => {
      if (await openFromPage(hosts, hostAddress(tokens, 'opened', request), request.bounds ?? {}, arrived))
        return
      await pipe.send('PWA.launch', {
        manifestId: HOST_APP,
        url: hostAddress(tokens, 'launched', request),
      })
    }, tokens.host)
    latest = host
    return windowOf(await host, request, ownPage)
  }

  /** Returns the window that the browser opened at its start, or undefined if it opened none. */
  async function started(
    tokens: HostTokens,
    request: WindowRequest,
    isProvided: Promise<boolean>,
  ): Promise<{ window: Promise<EngineWindow> } | undefined> {
    const ownPage = expectOwnPage(tokens, request)
    const giveUp = async () => {
      if (await isProvided) await sleep(STARTING_MS, undefined, { ref: false })
      throw new Error('The browser started without its window.')
    }
    const host = await targets.open(giveUp, tokens.host).catch(() => undefined)
    return host && { window: windowOf(host, {}, ownPage) }
  }

  function expectOwnPage(tokens: HostTokens, { partition }: WindowRequest): OwnPage | undefined {
    if (partition === undefined) return undefined
    const target = targets.open(async () => {}, tokens.ownPage)
    // If the browser ends early, nobody may be waiting for the page yet.
    target.catch(gone)
    return { id: tokens.ownPage, partition, target }
  }

  async function windowOf(host: Target, { bounds }: WindowRequest, ownPage?: OwnPage) {
    const placed = pipe
      .send('Browser.getWindowForTarget', { targetId: host.targetId })
      .then(async ({ windowId }) => {
        if (bounds) await placeWindow({ browser: pipe, windowId }, bounds)
        return windowId
      })
    host.events.on('crashed', () => void closeCrashed(host))
    const [windowId] = await Promise.all([placed, prepareHost(host)])
    hosts.add(host.page)
    void host.closed.then(() => hosts.delete(host.page))
    return hostedWindow(needs, host, windowId, ownPage)
  }

  /**
   * The views of a crashed host are gone, too. The browser may end with its last window, so if the application opens
   * another in its place, that one comes first.
   */
  async function closeCrashed({ page, close }: Target) {
    hosts.delete(page)
    await nextTurn()
    await latest.catch(gone)
    await close()
  }
}

async function prepareHost({ page, closed }: Target) {
  await firstDocument(page, closed)
  await Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    page.send('Runtime.addBinding', { name: TELL }),
  ])
  // If no page prevents it, a reload key reloads the host. The file server delays its answer, so that this can stop the
  // reload.
  page.on('Page.frameStartedNavigating', ({ url }) => {
    if (url.startsWith(HOST_APP)) void page.send('Page.stopLoading').catch(gone)
  })
}

function hostedWindow(
  { pipe, targets, popUps, profileFolder }: HostedWindowsNeeds,
  { page: top, events: hostEvents, closed, close }: Target,
  windowId: number,
  opened?: OwnPage,
): EngineWindow {
  const events: EngineWindow['events'] = new EventEmitter()
  const views = new Map<string, Target>()
  const farewell = createFarewell(() => [...views.values()][0]?.page)
  const host = (method: string, ...args: unknown[]) =>
    evaluate(top, `host.${method}(...${JSON.stringify(args)})`)
  /** Settles when nobody holds the keyboard any more: a window has only one focus to lend. */
  let keyboard: Promise<unknown> = Promise.resolve()
  /** Lets the window close about which the browser has just asked. */
  let release: (() => void) | undefined

  top.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name !== TELL) return
    const [id, ...news] = JSON.parse(payload) as [string, ...News]
    const view = views.get(id)?.events
    if (news[0] === 'focus') events.emit('focus', news[1])
    if (news[0] === 'pop-up') offerPopUp(views.get(id), news[1], news[2], news[3])
    if (news[0] === 'close') view?.emit('close')
    if (news[0] === 'audible') view?.emit('audible', news[1])
    if (news[0] === 'permission')
      view?.emit('permission', news[2], news[3], granted => host('answer', news[1], granted).catch(gone))
  })

  hostEvents.on('crashed', (...how) => events.emit('lost', ...how))
  top.on('Page.javascriptDialogOpening', async () => {
    const closing = new ShellEvent()
    const released = new Promise<boolean>(resolve => {
      release = () => resolve(true)
    })
    events.emit('closing', closing)
    const accept =
      !closing.defaultPrevented || (await Promise.race([released, sleep(SECOND_THOUGHT_MS, false)]))
    if (accept) await farewell().over
    release = undefined
    await top.send('Page.handleJavaScriptDialog', { accept }).catch(gone)
  })

  return {
    page: top,
    browser: pipe,
    windowId,
    events,
    tellsOfClosing: true,
    closed,
    farewell,
    async close() {
      if (release) {
        release()
        return closed
      }
      await farewell().over
      await close()
    },
    setTitle: title => evaluate(top, `document.title = ${JSON.stringify(hostTitle(title))}`),
    setBackground: color => host('setBackground', color),
    async ownPage(partition) {
      const isOpened = opened?.partition === partition
      if (opened && !isOpened) await host('close', opened.id)
      const view = await (isOpened ? viewOf(opened.id, opened.target) : openView(partition))
      // The page's end is reported with that of the window: if the host crashes, its views end before it does.
      return { ...view, closed, close }
    },
    openView,
  }

  async function openView(named: string, popUp?: PopUp): Promise<EnginePage> {
    const id = newToken()
    const partition = named || DEFAULT_PARTITION
    await popUps.hold()
    if (popUp) return viewOf(id, popUp.becomeView(id, partition))
    return viewOf(
      id,
      targets.open(() => host('open', id, partition), id),
    )
  }

  function offerPopUp(opener: Target | undefined, url: string, inBackground: boolean, number: number) {
    const targetId = opener && popUps.take(opener.targetId)
    const discard = () => void host('discard', number).catch(gone)
    const popUp = targetId && {
      async becomeView(id: string, partition: string) {
        const view = await targets.attach(targetId)
        await host('adopt', id, partition, number)
        // The pop-up answers as soon as it runs again. Once its document was written to, a page of the same site can't
        // take over its window, in which then no script of ours would run.
        const isClosed = await evaluate(view.page, 'document.open(); document.close(); closed', 'pop-up')
        // The pop-up's requests are held until its own rules are there.
        await view.page.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
        return { ...view, popUp: { ...popUps.release(targetId), isClosed: isClosed === true } }
      },
      discard,
    }
    if (!popUp) discard()
    opener?.events.emit('pop-up', url, inBackground, popUp || undefined)
  }

  async function viewOf(
    id: string,
    opening: Promise<Target & Pick<EnginePage, 'popUp'>>,
  ): Promise<EnginePage> {
    const tooLate = closed.then(() => {
      throw new Error('The window closed before its page opened.')
    })
    const view = await Promise.race([opening, tooLate])
    const { page } = view
    views.set(id, view)
    void view.closed.then(() => views.delete(id))
    forwardDialogs(view)
    const call = (method: string, ...args: unknown[]) => host('call', id, method, ...args)
    return {
      ...view,
      browser: pipe,
      session: pipe.session,
      profileFolder,
      asksForPermissions: true,
      async close() {
        await host('close', id).catch(gone)
        await view.closed
      },
      place: bounds => host('place', id, bounds),
      show: () => host('show', id),
      hide: () => host('hide', id),
      focus: () => host('focus', id),
      withKeyboard(send) {
        const turn = keyboard.then(() => typeInto(id, page, send))
        keyboard = turn.catch(gone)
        return turn
      },
      // The protocol's own reload would reload the host.
      reload: async ignoreCache => {
        if (ignoreCache) await page.send('Network.clearBrowserCache')
        await call('reload')
      },
      setZoom: factor => call('setZoomMode', 'per-view').then(() => call('setZoom', factor)),
      setMuted: muted => call('setAudioMuted', muted),
      async capture() {
        // A minimized window paints only if its page believes that it has the focus.
        await top.send('Emulation.setFocusEmulationEnabled', { enabled: true })
        try {
          const address = (await call('captureVisibleRegion', { format: 'png' })) as string
          return address.slice(address.indexOf(',') + 1)
        } finally {
          await top.send('Emulation.setFocusEmulationEnabled', { enabled: false })
        }
      },
    }
  }

  async function typeInto(id: string, page: ProtocolSession, send: () => Promise<unknown>) {
    // While the person is typing, their letters would land in the view.
    if (!(await Promise.race([typingPaused().then(() => true), sleep(TYPING_PATIENCE_MS, false)])))
      throw new Error('The person is typing, and the page can’t have the keyboard meanwhile. Try again soon.')
    await host('lendFocus', id)
    try {
      // The view answers only after the browser has reported the new focus. By then the focus has moved.
      await Promise.race([evaluate(page, '0'), sleep(FOCUS_PATIENCE_MS)])
      if (!(await host('hasFocus', id))) throw new Error('The page could not be given the keyboard.')
      await playKeys(send)
    } finally {
      await host('returnFocus')
    }
  }
}

/** Lets the host show a view's dialogs. As in every desktop application, a page can't ask for text. */
function forwardDialogs({ page, events }: Target) {
  page.on('Page.javascriptDialogOpening', ({ type, message }) => {
    const answer = (accept: boolean) => void page.send('Page.handleJavaScriptDialog', { accept }).catch(gone)
    if (type === 'alert' || type === 'confirm') events.emit('dialog', type, message, answer)
    if (type === 'prompt') answer(false)
  })
}
