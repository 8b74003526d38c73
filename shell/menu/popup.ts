/** Shows a menu in a window. `shell/page/menu`, built into a script of its own, draws it there. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { app } from '../app'
import type { MenuRequest } from '../page/menu/rows'
import type { BrowserWindow } from '../window'
import { surfaceOf } from '../windowSurface'
import type { PopupOptions } from '.'
import { itemWithId, type MenuItem, menuRows } from './items'

const CORNER = 8

/** Returns the chosen item, or undefined if the person chose none. */
export async function askWhichItem(
  window: BrowserWindow,
  items: MenuItem[],
  { x = CORNER, y = CORNER, sourceType }: PopupOptions,
): Promise<MenuItem | undefined> {
  const request: MenuRequest = { rows: menuRows(items), x, y, fromKeyboard: sourceType === 'keyboard' }
  if (request.rows.length === 0) return undefined
  const script = await readFile(join(app.getAppPath(), 'dist/menu.js'), 'utf8')
  const id = await surfaceOf(window)
    .then(surface => surface.run(`${script}\nshowMenu(${JSON.stringify(request)})`))
    // If this fails, the window has closed or its document has gone, and the menu with it.
    .catch(() => undefined)
  return itemWithId(items, id)
}
