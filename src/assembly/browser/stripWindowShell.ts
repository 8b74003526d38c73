import { BrowserWindow, WebContentsView } from '../../../shell'
import type { StripWindowShell } from '../../lib/browser/stripWindow'
import type { Launch } from '../../main'

export const stripWindowShell = ({ invisible }: Launch): StripWindowShell => ({
  openWindow: options => new BrowserWindow(invisible.invisibleWindowOptions(options)),
  createView: (window, webPreferences) => new WebContentsView({ window, webPreferences }),
})
