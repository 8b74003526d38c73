/**
 * What a window's script is written with, as in Electron: it runs before the page's own scripts, in a world of its
 * own, in every frame of the page.
 */
import { contextBridge } from './contextBridge'
import { notify } from './notices'
import { showPicturesFromDisk } from './pictures'

export { contextBridge } from './contextBridge'
export { ipcRenderer } from './ipcRenderer'
export { webUtils } from './webUtils'

/** The window's arguments, and those environment variables that its options name. */
export const process = { argv: pageStart.argv, env: pageStart.env, platform: pageStart.platform }

showPicturesFromDisk()
// The browser would make a window first and ask afterwards.
contextBridge.exposeInMainWorld('open', (url = '', frameName = '') => {
  notify('open', new URL(url, document.baseURI).href, frameName, false)
  return null
})
