/**
 * Menus. The system's menu bar belongs to the browser, so the application menu opens inside the window like any other:
 * with F10, with a tap of Alt, or when the application opens it. Its shortcuts work even while it is closed.
 */
import { isPressed } from '../accelerator'
import { openWindows } from '../openWindows'
import type { KeyStroke } from '../page/keyStroke'
import type { BrowserWindow } from '../window'
import { choose, type MenuItem, type MenuItemConstructorOptions, menuItems, usableItems } from './items'

export type { MenuItem, MenuItemConstructorOptions } from './items'

export interface PopupOptions {
  /** The window in which the menu opens. By default the focused one. */
  window?: BrowserWindow
  /** The position within the window. By default the top left corner. */
  x?: number
  y?: number
  /** If the menu was opened with the keyboard, its first item is highlighted at once. */
  sourceType?: 'mouse' | 'keyboard'
  /** Called when the menu has closed, after the chosen item's `click`. */
  callback?: () => void
}

let applicationMenu: Menu | null = null

export class Menu {
  static buildFromTemplate = (template: MenuItemConstructorOptions[]): Menu => new Menu(menuItems(template))
  static setApplicationMenu(menu: Menu | null): void {
    applicationMenu = menu
  }

  private constructor(readonly items: MenuItem[]) {}

  popup({ window = frontWindow(), callback, ...place }: PopupOptions = {}): void {
    void import('./popup')
      .then(({ askWhichItem }) => window && askWhichItem(window, this.items, place))
      .then(item => item && choose(item, window))
      .finally(callback)
  }
}

/** Handles a key that the window's page hasn't used. */
export function pressInApplicationMenu(stroke: KeyStroke, window: BrowserWindow): void {
  if (!applicationMenu) return
  const item = usableItems(applicationMenu.items).find(
    ({ accelerator, registerAccelerator }) =>
      accelerator && registerAccelerator && isPressed(accelerator, stroke),
  )
  if (item) choose(item, window)
  else if (opensMenu(stroke)) applicationMenu.popup({ window, sourceType: 'keyboard' })
}

function opensMenu({ key, control, alt, shift, meta }: KeyStroke): boolean {
  if (control || alt || shift || meta) return false
  return key === 'F10' || (key === 'Alt' && process.platform !== 'darwin')
}

function frontWindow(): BrowserWindow | undefined {
  const windows = [...openWindows]
  return windows.find(window => window.isFocused()) ?? windows.findLast(window => window.isVisible())
}
