/** The standard items and menus. */
import { app } from '../app'
import { openWindows } from '../openWindows'
import type { BrowserWindow } from '../window'
import { type EditCommand, surfaceOf, type WindowSurface, type ZoomStep } from '../windowSurface'
import type { MenuItemConstructorOptions as Options } from './items'

export type Role =
  | EditCommand
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'toggleDevTools'
  | 'minimize'
  | 'zoom'
  | 'close'
  | 'front'
  | 'quit'
  | 'appMenu'
  | 'editMenu'
  | 'windowMenu'

const onMac = process.platform === 'darwin'

export const roleOptions = (role: Role): Options => ROLES[role]()

const ROLES: Record<Role, () => Options> = {
  undo: () => editing('Undo', 'CmdOrCtrl+Z', 'undo'),
  redo: () => editing('Redo', 'Shift+CmdOrCtrl+Z', 'redo'),
  cut: () => editing('Cut', 'CmdOrCtrl+X', 'cut'),
  copy: () => editing('Copy', 'CmdOrCtrl+C', 'copy'),
  paste: () => editing('Paste', 'CmdOrCtrl+V', 'paste'),
  selectAll: () => editing('Select All', 'CmdOrCtrl+A', 'selectAll'),

  resetZoom: () => zooming('Actual Size', 'CmdOrCtrl+0', 'reset'),
  zoomIn: () => zooming('Zoom In', 'CmdOrCtrl+Plus', 'in'),
  zoomOut: () => zooming('Zoom Out', 'CmdOrCtrl+-', 'out'),
  togglefullscreen: () =>
    inWindow('Toggle Full Screen', onMac ? 'Control+Command+F' : 'F11', window =>
      window.setFullScreen(!window.isFullScreen()),
    ),
  // They open in a window of their own, which the person closes like any other.
  toggleDevTools: () =>
    inWindow('Developer Tools', onMac ? 'Alt+Command+I' : 'Control+Shift+I', window =>
      window.webContents.openDevTools(),
    ),

  minimize: () => inWindow('Minimize', 'CmdOrCtrl+M', window => window.minimize()),
  zoom: () =>
    inWindow('Zoom', '', window => (window.isMaximized() ? window.unmaximize() : window.maximize())),
  close: () => inWindow('Close Window', 'CmdOrCtrl+W', window => window.close()),
  front: () =>
    inWindow('Bring All to Front', '', window => {
      for (const other of openWindows) if (other.isVisible() && !other.isMinimized()) other.moveTop()
      window.focus()
    }),
  quit: () => ({ label: `Quit ${app.getName()}`, accelerator: 'CmdOrCtrl+Q', click: () => app.quit() }),

  appMenu: () => ({ label: app.getName(), submenu: [{ role: 'quit' }] }),
  editMenu: () => ({
    label: 'Edit',
    submenu: [
      { role: 'undo' },
      { role: 'redo' },
      { type: 'separator' },
      { role: 'cut' },
      { role: 'copy' },
      { role: 'paste' },
      { type: 'separator' },
      { role: 'selectAll' },
    ],
  }),
  windowMenu: () => ({ label: 'Window', submenu: [{ role: 'minimize' }, { role: 'zoom' }] }),
}

const inWindow = (label: string, accelerator: string, act: (window: BrowserWindow) => unknown): Options => ({
  label,
  accelerator,
  click: (_item, window) => window && act(window),
})

const editing = (label: string, keys: string, command: EditCommand) =>
  doneByBrowser(label, keys, surface => surface.edit(command))

const zooming = (label: string, keys: string, step: ZoomStep) =>
  doneByBrowser(label, keys, surface => surface.zoom(step))

/** The browser answers the keys of these by itself. */
const doneByBrowser = (label: string, keys: string, act: (surface: WindowSurface) => unknown): Options => ({
  // A window that has just closed has nothing to act on.
  ...inWindow(label, keys, window =>
    surfaceOf(window)
      .then(act)
      .catch(() => {}),
  ),
  registerAccelerator: false,
})
