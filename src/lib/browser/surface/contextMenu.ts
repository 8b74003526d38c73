import type { BrowserWindow, ContextMenuParams, MenuItemConstructorOptions, Point } from '../../../../shell'
import { normalizeUrl } from '../address'
import type { Operations } from './browserSurface'
import type { SurfaceCore } from './surfaceCore'
import type { Tab } from './tab'
import { canZoom, type ZoomDirection } from './zoom'

type Group = (MenuItemConstructorOptions | false | '' | null)[]

export function showContextMenu(
  core: SurfaceCore,
  surface: Operations,
  tab: Tab,
  target: ContextMenuParams,
): void {
  const { Menu, clipboard, getWindow } = core.options
  const { id, shown, page, view } = tab
  const { linkURL, srcURL, mediaType, selectionText, isEditable, editFlags } = target
  const link = normalizeUrl(linkURL)
  const factor = page.getZoomFactor()

  // Copying can't report a failure, as the menu has closed.
  const copy = (label: string, text: string) => ({
    label,
    click: () => clipboard.writeText(text).catch(() => {}),
  })
  const zoom = (label: string, direction: ZoomDirection) => ({
    label,
    enabled: canZoom(factor, direction),
    click: () => surface.zoom(id, direction),
  })

  const groups: Group[] = [
    [
      { label: 'Back', enabled: shown.canGoBack, click: () => surface.goBack(id) },
      { label: 'Forward', enabled: shown.canGoForward, click: () => surface.goForward(id) },
      {
        label: shown.loading ? 'Stop' : 'Reload',
        click: () => (shown.loading ? surface.stop(id) : surface.reload(id)),
      },
      normalizeUrl(shown.url) && { label: 'Copy Page Address', click: () => surface.copyPageUrl(id) },
    ],
    [
      linkURL && {
        label: 'Open Link in New Tab',
        enabled: link !== null,
        click: () => surface.openBeside(tab, linkURL, false),
      },
      linkURL && copy('Copy Link Address', linkURL),
      mediaType === 'image' && srcURL && copy('Copy Image Address', srcURL),
    ],
    isEditable
      ? [
          { role: 'cut', enabled: editFlags.canCut },
          { role: 'copy', enabled: editFlags.canCopy },
          { role: 'paste', enabled: editFlags.canPaste },
          { role: 'selectAll', enabled: editFlags.canSelectAll },
        ]
      : [selectionText && copy('Copy', selectionText)],
    [zoom('Zoom In', 'in'), zoom('Zoom Out', 'out'), zoom('Actual Size', 'reset')],
    [{ label: shown.muted ? 'Unmute Tab' : 'Mute Tab', click: () => surface.muteTab(id, !shown.muted) }],
    [
      { label: 'Print…', click: () => surface.printPage(id) },
      { label: 'Save as PDF…', click: () => surface.savePageAsPdf(id) },
    ],
  ]
  const template = groups
    .map(group => group.flatMap(item => item || []))
    .filter(items => items.length > 0)
    .flatMap(items => [{ type: 'separator' } as const, ...items])
    .slice(1)
  const { x, y } = view.getBounds()
  const inPage = { x: x + target.x * factor, y: y + target.y * factor }
  const window = getWindow()
  const place = target.onScreen ? placeInWindow(window, target.onScreen) : inPage
  Menu.buildFromTemplate(template).popup({ window, ...place })
}

/** The window's border is equally wide on all sides except the top, where the title is. */
function placeInWindow(window: BrowserWindow, { x, y }: Point): Point {
  const bounds = window.getBounds()
  const [width, height] = window.getContentSize()
  const border = (bounds.width - width) / 2
  return { x: x - bounds.x - border, y: y - bounds.y - (bounds.height - height - border) }
}
