import type { MainBridge } from '../../../../bridge/main'
import type { Page, PageWindow } from '../../../lib/security/pages'
import { bringToFront, type RaisableWindow } from '../../../lib/windows/bringToFront'

interface AppWindow extends PageWindow, RaisableWindow {
  readonly webContents: Page & {
    isLoading(): boolean
    once(event: 'did-finish-load', listener: () => void): unknown
  }
  isFocused(): boolean
}

export interface Divuved99Needs {
  bridge: MainBridge
  windows: { mainAppWindows(): AppWindow[]; createWindow(): AppWindow }
}

/** Opens the app in the window in which the person works, or in a new one. */
export function createDivuved99Request({ bridge, windows }: Divuved99Needs) {
  return function requestDivuved99FromFocusedWindow(): void {
    const open = windows.mainAppWindows()
    const window = open.find(candidate => candidate.isFocused()) ?? open[0] ?? windows.createWindow()
    const page = window.webContents
    bringToFront(window)
    const request = () => bridge.push(page, 'onDivuved99OpenRequest')
    if (open.includes(window) && !page.isLoading()) request()
    else page.once('did-finish-load', request)
  }
}
