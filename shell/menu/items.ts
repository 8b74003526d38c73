/** The items of a menu, in a window or at the tray icon. */
import { type Accelerator, acceleratorLabel, parseAccelerator } from '../accelerator'
import type { MenuRow } from '../page/menu/rows'
import type { BrowserWindow } from '../window'
import { type Role, roleOptions } from './roles'

export interface MenuItemConstructorOptions {
  /** A single "&" isn't shown; "&&" shows as one. */
  label?: string
  type?: 'normal' | 'separator'
  /** One of the standard items or menus. Other options given here replace the standard ones. */
  role?: Role
  accelerator?: string
  /** If false, the menu shows the shortcut but doesn't react to it. */
  registerAccelerator?: boolean
  enabled?: boolean
  visible?: boolean
  submenu?: MenuItemConstructorOptions[]
  /** Called with the window in which the item was chosen; undefined at the tray icon. */
  click?: (item: MenuItem, window: BrowserWindow | undefined) => unknown
}

export interface MenuItem extends Pick<MenuItemConstructorOptions, 'click'> {
  /** Unique while the application runs. */
  readonly id: number
  label: string
  type: 'normal' | 'separator'
  accelerator?: Accelerator
  registerAccelerator: boolean
  enabled: boolean
  visible: boolean
  submenu?: MenuItem[]
}

let lastId = 0

export function menuItems(template: MenuItemConstructorOptions[]): MenuItem[] {
  return template.map(given => {
    const options = { ...(given.role && roleOptions(given.role)), ...given }
    const {
      label = '',
      type = 'normal',
      enabled = true,
      visible = true,
      registerAccelerator = true,
    } = options
    return {
      id: ++lastId,
      label,
      type,
      enabled,
      visible,
      registerAccelerator,
      accelerator: options.accelerator ? parseAccelerator(options.accelerator) : undefined,
      submenu: options.submenu && menuItems(options.submenu),
      click: options.click,
    }
  })
}

/** Returns all items that can be chosen, at any depth. */
export const usableItems = (items: MenuItem[]): MenuItem[] =>
  items
    .filter(({ enabled, visible, type }) => enabled && visible && type !== 'separator')
    .flatMap(item => (item.submenu ? usableItems(item.submenu) : item))

export const itemWithId = (items: MenuItem[], id: unknown): MenuItem | undefined =>
  usableItems(items).find(item => item.id === id)

export function choose(item: MenuItem, window?: BrowserWindow): void {
  item.click?.(item, window)
}

/** Returns the rows that the menu shows. A separator appears only between two groups. */
export function menuRows(items: MenuItem[]): MenuRow[] {
  const shown = items.filter(item => item.visible)
  const isRow = (item?: MenuItem) => item?.type === 'normal'
  return shown
    .filter((item, at) => isRow(item) || (isRow(shown[at - 1]) && shown.slice(at).some(isRow)))
    .map(({ id, type, label, enabled, accelerator, submenu }) => ({
      id,
      separator: type === 'separator',
      label: label.replace(/&(&|(?=\S))/g, '$1'),
      enabled,
      shortcut: accelerator && acceleratorLabel(accelerator),
      rows: submenu && menuRows(submenu),
    }))
}
