/** A window controls only its own browser. */
import type { MainBridge } from '../../../bridge/main'
import type { BrowserSurface } from '../../lib/browser/surface/browserSurface'
import { type ActionFamily, EMPTY_SURFACE } from '../../lib/browser/surface/surfaceCore'
import type { Page } from '../../lib/security/pages'
import { type IsTrustedSender, trustedOnly } from '../../lib/security/trustedSender'
import type { AppBrowserWindows } from '../../lib/windows/appBrowserWindows'

export interface SurfaceRequestsNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  browsers: Pick<AppBrowserWindows<BrowserSurface>, 'forSender' | 'peek'>
  /** Called when a page asks for its browser's state. */
  pageListens(page: Page): void
}

export function surfaceRequestsFeature({
  bridge,
  isTrustedSender,
  browsers,
  pageListens,
}: SurfaceRequestsNeeds): void {
  const trusted = trustedOnly(isTrustedSender)
  const onSurface = <Payload, Answer>(work: (payload: Payload, surface: BrowserSurface) => Answer) =>
    trusted((payload: Payload, { sender }) => work(payload, browsers.forSender(sender)))
  const action = <Payload>(
    family: ActionFamily,
    work: (payload: Payload, surface: BrowserSurface) => boolean,
  ) =>
    onSurface((payload: Payload, surface) =>
      work(payload, surface) ? DONE : refusal(surface.actionFailureReason(family) ?? 'error'),
    )

  bridge.handle(
    'browserGetState',
    // Every window asks when it starts, and most have no browser yet.
    trusted((_, { sender }) => {
      pageListens(sender)
      return { ...DONE, state: browsers.peek(sender)?.getState() ?? EMPTY_SURFACE }
    }),
  )
  bridge.handle(
    'browserSetBounds',
    onSurface((rectangle, surface) => {
      surface.setBounds(rectangle)
      return DONE
    }),
  )
  bridge.handle(
    'browserSetVisible',
    onSurface(({ visible, restoreSession, panelOpen }, surface) => {
      surface.setVisible(Boolean(visible), restoreSession === true, panelOpen)
      return DONE
    }),
  )

  bridge.handle(
    'browserOpenTab',
    trusted(({ url }, { sender }) => {
      try {
        const id = browsers.forSender(sender).openTab(url)
        return id === null ? refusal('tab_cap') : { ...DONE, id }
      } catch {
        return refusal('view_init_failed')
      }
    }),
  )
  bridge.handle(
    'browserCloseTab',
    action('close', ({ id }, surface) => surface.closeTab(id)),
  )
  bridge.handle(
    'browserReopenTab',
    onSurface((_, surface) => ({ ok: surface.reopenTab() })),
  )
  bridge.handle(
    'browserMoveTab',
    action('move', ({ id, toIndex }, surface) => surface.moveTab(id, toIndex)),
  )
  bridge.handle(
    'browserActivateTab',
    action('activate', ({ id }, surface) => surface.activateTab(id)),
  )

  bridge.handle(
    'browserNavigate',
    onSurface(({ id, url }, surface) =>
      surface.navigate(id, url) ? DONE : refusal(surface.navigateRefusalReason(id, url) ?? 'load_failed'),
    ),
  )
  bridge.handle(
    'browserBack',
    action('history', ({ id }, surface) => surface.goBack(id)),
  )
  bridge.handle(
    'browserForward',
    action('history', ({ id }, surface) => surface.goForward(id)),
  )
  bridge.handle(
    'browserReload',
    action('reload', ({ id, ignoreCache }, surface) => surface.reload(id, ignoreCache === true)),
  )
  bridge.handle(
    'browserStop',
    action('stop', ({ id }, surface) => surface.stop(id)),
  )

  bridge.handle(
    'browserZoom',
    action('zoom', ({ id, direction }, surface) => surface.zoom(id, direction)),
  )
  bridge.handle(
    'browserFind',
    action('find', ({ id, text, ...way }, surface) => surface.find(id, text, way)),
  )
  bridge.handle(
    'browserFindClose',
    onSurface(({ id }, surface) => ({ ok: surface.closeFind(id) })),
  )
  bridge.handle(
    'browserCopyUrl',
    onSurface(async ({ id }, surface) => ({ ok: await surface.copyPageUrl(id) })),
  )
  bridge.handle(
    'browserSetMuted',
    action('mute', ({ id, muted }, surface) => surface.muteTab(id, muted === true)),
  )
  bridge.handle(
    'browserOpenDownload',
    onSurface(({ id }, surface) => surface.openDownload(id)),
  )
  bridge.handle(
    'browserRevealDownload',
    onSurface(({ id }, surface) => surface.revealDownload(id)),
  )
}

const DONE = { ok: true } as const
const refusal = (reason: string) => ({ ok: false as const, reason })
