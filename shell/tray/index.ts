/** An icon in the menu bar of macOS or the panel of a Linux desktop: a short title that opens a menu. */
import { isHiddenCopy } from '../hiddenCopy'
import type { Menu } from '../menu'
import { choose, itemWithId, menuRows } from '../menu/items'
import type { MenuRow } from '../page/menu/rows'

export interface TrayState {
  title: string
  rows: MenuRow[]
}

export interface StatusItem {
  /** `change` holds only what has changed. */
  update(change: Partial<TrayState>): void
  remove(): void
}

export class Tray {
  /** Undefined once the icon is destroyed, or if the desktop can't show it. */
  #item: Promise<StatusItem | undefined> | undefined
  #menu: Menu | null = null

  constructor() {
    this.#item = statusItem(id => {
      const item = itemWithId(this.#menu?.items ?? [], id)
      if (item && this.#item) choose(item)
    }).catch(error => void console.warn(`The tray's item can't be shown. ${error.message}`))
  }

  setTitle(title: string): void {
    this.#update({ title })
  }
  setContextMenu(menu: Menu | null): void {
    this.#menu = menu
    this.#update({ rows: menuRows(menu?.items ?? []) })
  }

  isDestroyed(): boolean {
    return !this.#item
  }
  destroy(): void {
    void this.#item?.then(item => item?.remove())
    this.#item = undefined
  }

  #update(change: Partial<TrayState>) {
    void this.#item?.then(item => item?.update(change))
  }
}

async function statusItem(chosen: (id: number) => void): Promise<StatusItem | undefined> {
  if (isHiddenCopy()) return undefined
  const system = await (process.platform === 'darwin' ? import('./mac') : import('./linux'))
  return system.createStatusItem(chosen)
}
