/** The application menu, with its shortcuts and the button that opens it. */
import type { MainBridge } from '../../../bridge/main'
import type { BrowserWindow, Menu, MenuItemConstructorOptions } from '../../../shell'
import type { PageMessage } from '../../lib/security/pages'
import type { MainWindows } from './mainWindows'

export interface ApplicationMenuNeeds {
  bridge: MainBridge
  Menu: typeof Menu
  platform: NodeJS.Platform
  windows: Pick<MainWindows, 'createWindow'>
  windowOf: (message: PageMessage) => BrowserWindow | null
}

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
}: Pick<ApplicationMenuNeeds, 'platform' | 'windows'>): MenuItemConstructorOptions[] {
  const onMac = platform === 'darwin'
  const line = { type: 'separator' } as const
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
          click: (_item, window) => window?.webContents.reload(),
        },
        {
          label: 'Force Reload',
          accelerator: 'CmdOrCtrl+Shift+R',
          click: (_item, window) => window?.webContents.reloadIgnoringCache(),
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
      submenu: [{ role: 'minimize' }, { role: 'zoom' }, line, { role: 'front', visible: onMac }],
    },
  ]
}
