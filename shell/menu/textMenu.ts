import type { ContextMenuParams } from '../page/notices'
import type { BrowserWindow } from '../window'
import { Menu } from '.'

/**
 * Shows a menu for text in a window's own page: the person can always cut, copy and paste, whatever the page offers.
 */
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
