/** The application menu, with its shortcuts and the button that opens it. */
import type { MainBridge } from '../../../bridge/main'
import type { BrowserWindow, Menu, MenuItemConstructorOptions } from '../../../shell'
import type { PageMessage } from '../../lib/security/pages'
import type { AppBrowserWindows } from '../../lib/windows/appBrowserWindows'
import type { WindowsNeighbours } from '../../lib/windows/neighbours'
import type { SplitAction } from './layout/splitWindows'
import type { WindowLayout } from './layout/windowLayout'
import type { MainWindows } from './mainWindows'

export interface ApplicationMenuNeeds {
  bridge: MainBridge
  Menu: typeof Menu
  platform: NodeJS.Platform
  windows: Pick<MainWindows, 'createWindow'>
  layout: Pick<WindowLayout, 'tile' | 'focus' | 'splitView'>
  browsers: Pick<AppBrowserWindows, 'peek'>
  orb: Pick<WindowsNeighbours['orb'], 'requestOrbFromFocusedWindow'>
  windowOf: (message: PageMessage) => BrowserWindow | null
}

const NUMBERED_WINDOWS = 6

export function applicationMenuFeature({ bridge, Menu, windowOf, ...needs }: ApplicationMenuNeeds): void {
  const menu = Menu.buildFromTemplate(template(needs))
  Menu.setApplicationMenu(menu)

  bridge.handle('showApplicationMenu', ({ x, y, fromKeyboard }, message) => {
    const window = windowOf(message)
    if (!window) return
    const sourceType = fromKeyboard ? 'keyboard' : 'mouse'
    const zoom = window.webContents.getZoomFactor()
    return new Promise<void>(callback =>
      menu.popup({ window, x: x * zoom, y: y * zoom, sourceType, callback }),
    )
  })
}

function template({
  platform,
  windows,
  layout,
  browsers,
  orb,
}: Omit<ApplicationMenuNeeds, 'bridge' | 'Menu' | 'windowOf'>): MenuItemConstructorOptions[] {
  const onMac = platform === 'darwin'
  const line = { type: 'separator' } as const

  /** If the person is looking at a web page in the browser's panel, reloads that. */
  function reload(window: BrowserWindow | undefined, { ignoreCache }: { ignoreCache: boolean }): void {
    const page = window?.webContents
    if (!page || page.isDestroyed() || browsers.peek(page)?.reloadFromMenu(ignoreCache)) return
    if (ignoreCache) page.reloadIgnoringCache()
    else page.reload()
  }

  const pairing = (label: string, action: SplitAction): MenuItemConstructorOptions => ({
    label,
    click: (_item, window) => window && layout.splitView(window, action, windows.createWindow),
  })

  return [
    { role: 'appMenu', visible: onMac },
    {
      label: 'File',
      submenu: [
        {
          label: 'New Window',
          accelerator: 'CmdOrCtrl+Shift+N',
          click: () => windows.createWindow({ fresh: true }),
        },
        {
          label: 'Open the orb',
          // With Shift, the page itself uses the key, to reopen the last document.
          accelerator: 'CmdOrCtrl+Alt+O',
          click: () => orb.requestOrbFromFocusedWindow(),
        },
        line,
        { role: 'close' },
      ],
    },
    { role: 'editMenu' },
    {
      label: 'View',
      submenu: [
        {
          label: 'Reload',
          accelerator: 'CmdOrCtrl+R',
          click: (_item, window) => reload(window, { ignoreCache: false }),
        },
        {
          label: 'Force Reload',
          accelerator: 'CmdOrCtrl+Shift+R',
          click: (_item, window) => reload(window, { ignoreCache: true }),
        },
        { role: 'toggleDevTools' },
        line,
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        line,
        { role: 'togglefullscreen' },
      ],
    },
    {
      role: 'windowMenu',
      submenu: [
        { role: 'minimize' },
        { role: 'zoom' },
        line,
        { label: 'Tile Windows', click: () => layout.tile() },
        pairing('Pair Windows', 'split'),
        pairing('Swap Paired Windows', 'swap'),
        line,
        ...Array.from({ length: NUMBERED_WINDOWS }, (_, index) => ({
          label: `Window ${index + 1}`,
          accelerator: `CmdOrCtrl+Alt+${index + 1}`,
          click: () => layout.focus(index),
        })),
        line,
        { role: 'front', visible: onMac },
      ],
    },
  ]
}
