import type { ContextMenuParams } from '../page/notices'
import type { BrowserWindow } from '../window'
import { Menu } from '.'

/** Text in a window's own page keeps a menu: cut, copy and paste are the person's, not the page's. */
export function offerTextMenu(
  window: BrowserWindow,
  { x, y, isEditable, editFlags }: ContextMenuParams,
): void {
  if (!isEditable && !editFlags.canCopy) return
  const zoom = window.webContents.getZoomFactor()
  Menu.buildFromTemplate([
    { role: 'cut', visible: isEditable, enabled: editFlags.canCut },
    { role: 'copy', enabled: editFlags.canCopy },
    { role: 'paste', visible: isEditable },
    { type: 'separator' },
    { role: 'selectAll', visible: isEditable },
  ]).popup({ window, x: x * zoom, y: y * zoom })
}
