/**
 * The locked view in which each window shows a project's orb. The window's page places and hides the tab, but never
 * learns the link. Of several requests to open, the newest wins.
 */
import type { BrowserWindow, WebContentsView } from '../../../../shell'
import type { MessageBoxOptions } from '../../../../shell/dialog/messageBox'
import type { Rectangle } from '../../../../shell/geometry'
import type { WebPreferences } from '../../../../shell/pageScripts'
import type { Session } from '../../../../shell/session'
import { finiteNumber, recordOf } from '../../base/json/fields'
import { LOCKED_PAGE } from '../../security/lockedPage'
import type { Page } from '../../security/pages'
import { orbFailure } from '../servers/orbFailure'
import type { OrbServerResult, OrbServers } from '../servers/orbServers'
import { linkQuestion } from './leavingLinks'
import { lockPartition, ORB_PARTITION, orbOriginAllows } from './orbPolicy'

export interface OrbTabsNeeds {
  createView(window: BrowserWindow, webPreferences: WebPreferences): WebContentsView
  fromPartition(name: string, options: { cache: boolean }): Session
  servers: Pick<OrbServers, 'ensure' | 'keys'>
  findWindow(page: Page): BrowserWindow | undefined
  /** Called for each opening that is still the newest when its server answers. */
  onResult(result: OrbServerResult): void
  logTelemetry(kind: string, fields: Record<string, unknown>): void
  ask(window: BrowserWindow, question: MessageBoxOptions): Promise<{ response: number }>
  openExternal(address: string): Promise<unknown>
}

interface Surface {
  /** The id of the window's own page. */
  id: number
  window: BrowserWindow
  view: WebContentsView
  /** Empty while no orb is open. */
  origin: string
  visible?: boolean
  attached?: boolean
  asking?: boolean
  /** The view's page has crashed, so its address no longer tells what it shows. */
  crashed?: boolean
  /** In the page's pixels. */
  bounds?: Rectangle
  opens: number
}

const LOCKED: WebPreferences = {
  partition: ORB_PARTITION,
  ...LOCKED_PAGE,
  plugins: false,
}

export type OrbTabs = ReturnType<typeof createOrbTabs>

export function createOrbTabs(needs: OrbTabsNeeds) {
  const { servers } = needs
  const surfaces = new Map<number, Surface>()
  const surfaceOfView = (pageId: number) =>
    [...surfaces.values()].find(({ view: { webContents } }) => webContents.id === pageId)
  const isLive = (surface: Surface) =>
    surfaces.get(surface.id) === surface &&
    !surface.window.isDestroyed() &&
    !surface.view.webContents.isDestroyed()

  lockPartition(
    needs.fromPartition(ORB_PARTITION, { cache: false }),
    pageId => surfaceOfView(pageId)?.origin ?? '',
  )

  function surfaceFor(page: Page): Surface | undefined {
    if (surfaces.has(page.id)) return surfaces.get(page.id)
    const window = needs.findWindow(page)
    if (!window || window.isDestroyed()) return undefined
    const surface: Surface = {
      id: page.id,
      window,
      view: needs.createView(window, LOCKED),
      origin: '',
      opens: 0,
    }
    surface.view.setBackgroundColor('#111111')
    reportIncidents(surface)
    surfaces.set(page.id, surface)
    window.once('closed', () => close(surface.id))
    return surface
  }

  function reportIncidents(surface: Surface): void {
    const page = surface.view.webContents
    const report = (kind: string) =>
      needs.logTelemetry(kind, { view: 'gmOrb', incidentWindow: `${process.pid}.${page.id}` })
    page.on('unresponsive', () => report('native_view_hang'))
    page.on('responsive', () => report('native_view_responsive'))
    page.on('render-process-gone', (_event, { reason }) => {
      surface.crashed = true
      if (reason !== 'clean-exit' && surfaces.get(surface.id) === surface) report('native_view_crash')
    })
  }

  /** Marks this opening as the newest. Must be called before any wait. */
  function begin(page: Page) {
    const surface = surfaceFor(page)
    return surface && { surface, turn: ++surface.opens }
  }

  async function open(page: Page, workspaceRoot: string, ticket = begin(page)): Promise<OrbServerResult> {
    if (!ticket) return orbFailure('stopped', 'no app window')
    const { surface, turn } = ticket
    const isStale = () => turn !== surface.opens || !isLive(surface)
    if (isStale()) return orbFailure('stopped')
    const result = await servers.ensure(workspaceRoot)
    if (isStale()) return result

    const { webContents } = surface.view
    const origin = result.ok ? result.origin : ''
    const showsIt =
      origin === surface.origin && !surface.crashed && orbOriginAllows(origin, webContents.getURL())
    surface.origin = origin
    sync(surface)
    if (result.ok && !showsIt) {
      surface.crashed = false
      // The view itself shows a failed load.
      webContents.loadURL(result.url).catch(() => {})
    }
    needs.onResult(result)
    return result
  }

  function sync(surface: Surface): void {
    const shouldShow = Boolean(surface.visible && surface.origin)
    if (!isLive(surface) || shouldShow === Boolean(surface.attached)) return
    surface.attached = shouldShow
    // Set first, as the view would otherwise fill the window for a moment.
    applyBounds(surface)
    if (shouldShow) surface.window.contentView.addChildView(surface.view)
    else surface.window.contentView.removeChildView(surface.view)
  }

  function applyBounds(surface: Surface): void {
    const { attached, bounds, view, window } = surface
    if (!attached || !bounds || !isLive(surface)) return
    const zoom = window.webContents.getZoomFactor()
    const scaled = (pixels: number) => Math.round(pixels * (zoom > 0 ? zoom : 1))
    const { x, y, width, height } = bounds
    view.setBounds({ x: scaled(x), y: scaled(y), width: scaled(width), height: scaled(height) })
  }

  /** Leaves the server running. */
  function close(pageId: number): void {
    const surface = surfaces.get(pageId)
    if (!surface) return
    surface.visible = false
    sync(surface)
    surfaces.delete(pageId)
    if (!surface.view.webContents.isDestroyed()) surface.view.webContents.close()
  }

  async function askToOpen(surface: Surface, address: string): Promise<void> {
    const question = !surface.asking && linkQuestion(address, servers.keys())
    if (!question) return
    surface.asking = true
    try {
      const { response } = await needs.ask(surface.window, question)
      if (response === 0 && isLive(surface)) await needs.openExternal(address)
    } catch {
      // Without an answer, the link isn't opened.
    } finally {
      surface.asking = false
    }
  }

  return {
    begin,
    open,
    close,

    setBounds(page: Page, rectangle: unknown): void {
      const surface = surfaceFor(page)
      if (!surface) return
      const side = (name: keyof Rectangle) => finiteNumber(recordOf(rectangle)[name]) ?? 0
      const [width, height] = [Math.max(0, side('width')), Math.max(0, side('height'))]
      surface.bounds = { x: side('x'), y: side('y'), width, height }
      applyBounds(surface)
    },

    setVisible(page: Page, visible: unknown): void {
      const surface = visible === true ? surfaceFor(page) : surfaces.get(page.id)
      if (!surface) return
      surface.visible = visible === true
      sync(surface)
    },

    allowsNavigation: (page: Page, address: string): boolean =>
      orbOriginAllows(surfaceOfView(page.id)?.origin ?? '', address),

    /** True if the page is an orb's. */
    handlesExternal(page: Page, address: string): boolean {
      const surface = surfaceOfView(page.id)
      if (surface) void askToOpen(surface, address)
      return surface !== undefined
    },
  }
}
