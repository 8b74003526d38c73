/** Shows a menu in a window. It is drawn there by `shell/page/menu`, which is built into a script of its own. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { app } from '../app'
import type { MenuRequest } from '../page/menu/rows'
import type { BrowserWindow } from '../window'
import { surfaceOf } from '../windowSurface'
import type { PopupOptions } from '.'
import { itemWithId, type MenuItem, menuRows } from './items'

const CORNER = 8

/** Nothing when the person chose nothing. */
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
    // The menu went with its window or its document.
    .catch(() => undefined)
  return itemWithId(items, id)
}
