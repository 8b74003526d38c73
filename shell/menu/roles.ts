/** The standard items and menus. */
import { app } from '../app'
import { openWindows } from '../openWindows'
import type { BrowserWindow } from '../window'
import { type EditCommand, surfaceOf } from '../windowSurface'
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

const ZOOM_LEVELS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3]

export const roleOptions = (role: Role): Options => ROLES[role]()

const ROLES: Record<Role, () => Options> = {
  undo: () => editing('Undo', 'CmdOrCtrl+Z', 'undo'),
  redo: () => editing('Redo', 'Shift+CmdOrCtrl+Z', 'redo'),
  cut: () => editing('Cut', 'CmdOrCtrl+X', 'cut'),
  copy: () => editing('Copy', 'CmdOrCtrl+C', 'copy'),
  paste: () => editing('Paste', 'CmdOrCtrl+V', 'paste'),
  selectAll: () => editing('Select All', 'CmdOrCtrl+A', 'selectAll'),

  resetZoom: () => zooming('Actual Size', 'CmdOrCtrl+0', () => 1),
  zoomIn: () => zooming('Zoom In', 'CmdOrCtrl+Plus', now => ZOOM_LEVELS.find(level => level > now)),
  zoomOut: () => zooming('Zoom Out', 'CmdOrCtrl+-', now => ZOOM_LEVELS.findLast(level => level < now)),
  togglefullscreen: () =>
    inWindow('Toggle Full Screen', onMac ? 'Control+Command+F' : 'F11', window =>
      window.setFullScreen(!window.isFullScreen()),
    ),
  // The developer tools open in a window of their own, which the person closes like any other.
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
  quit: () => ({ label: `Quit ${app.getName()}`, accelerator: 'CmdOrCtrl+Q', click: () => app.quitChosen() }),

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

const zooming = (label: string, keys: string, next: (now: number) => number | undefined) =>
  inWindow(label, keys, ({ webContents }) => {
    const now = webContents.getZoomFactor()
    webContents.setZoomFactor(next(now) ?? now)
  })

/** An editing command. The browser reacts to its keys by itself. */
const editing = (label: string, keys: string, command: EditCommand): Options => ({
  // If this fails, the window has just closed.
  ...inWindow(label, keys, window =>
    surfaceOf(window)
      .then(surface => surface.edit(command))
      .catch(() => {}),
  ),
  registerAccelerator: false,
})
