/**
 * The API for a window's script, as in Electron. The script runs before the page's own scripts, in a world of its own,
 * in every frame of the page.
 */
import { contextBridge } from './contextBridge'
import { notify } from './notices'
import { showPicturesFromDisk } from './pictures'

export { contextBridge } from './contextBridge'
export { ipcRenderer } from './ipcRenderer'
export { webUtils } from './webUtils'

/** The window's arguments, and the environment variables that its options name. */
export const process = { argv: pageStart.argv, env: pageStart.env, platform: pageStart.platform }

showPicturesFromDisk()
// Replaces `open`: the browser's own would first make a window and then ask us.
contextBridge.exposeInMainWorld('open', (url = '', frameName = '') => {
  notify('open', new URL(url, document.baseURI).href, frameName, false)
  return null
})
