/** What a menu consists of, wherever it is shown: in a window or at the tray's item. */
import { type Accelerator, acceleratorLabel, parseAccelerator } from '../accelerator'
import type { MenuRow } from '../page/menu/rows'
import type { BrowserWindow } from '../window'
import { type Role, roleOptions } from './roles'

export interface MenuItemConstructorOptions {
  /** A single "&" isn't shown; "&&" shows as one. */
  label?: string
  type?: 'normal' | 'separator'
  /** One of the standard items or menus. What is given beside it replaces the standard's. */
  role?: Role
  accelerator?: string
  /** False shows the shortcut and leaves answering it to somebody else. */
  registerAccelerator?: boolean
  enabled?: boolean
  visible?: boolean
  submenu?: MenuItemConstructorOptions[]
  /** Gets the window in which the item was chosen; none at the tray. */
  click?: (item: MenuItem, window: BrowserWindow | undefined) => unknown
}

export interface MenuItem extends Pick<MenuItemConstructorOptions, 'click'> {
  /** Never given twice while the application runs. */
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

/** Every item that can be chosen, at any depth. */
export const usableItems = (items: MenuItem[]): MenuItem[] =>
  items
    .filter(({ enabled, visible, type }) => enabled && visible && type !== 'separator')
    .flatMap(item => (item.submenu ? usableItems(item.submenu) : item))

export const itemWithId = (items: MenuItem[], id: unknown): MenuItem | undefined =>
  usableItems(items).find(item => item.id === id)

export function choose(item: MenuItem, window?: BrowserWindow): void {
  item.click?.(item, window)
}

/** The items as they are shown. A line stands only between two groups. */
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
