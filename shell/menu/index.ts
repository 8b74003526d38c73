/**
 * Menus. The system's menu bar belongs to the browser, so the application menu opens inside the window like any other:
 * at F10, at a tap of Alt, or when the application pops it up. Its shortcuts work while it is closed.
 */
import { isPressed } from '../accelerator'
import { openWindows } from '../openWindows'
import type { KeyStroke } from '../page/keyStroke'
import type { BrowserWindow } from '../window'
import { choose, type MenuItem, type MenuItemConstructorOptions, menuItems, usableItems } from './items'

export type { MenuItem, MenuItemConstructorOptions } from './items'

export interface PopupOptions {
  /** The focused window unless named. */
  window?: BrowserWindow
  /** Within the window. Without a place the menu opens in the top left corner. */
  x?: number
  y?: number
  /** From the keyboard, the first item is highlighted at once. */
  sourceType?: 'mouse' | 'keyboard'
  /** The menu has closed. The click of a chosen item comes before. */
  callback?: () => void
}

let applicationMenu: Menu | null = null

export class Menu {
  static buildFromTemplate = (template: MenuItemConstructorOptions[]): Menu => new Menu(menuItems(template))
  static getApplicationMenu = (): Menu | null => applicationMenu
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

/** A key that the window's page has left alone. */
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
