/**
 * What a window's script is written with, as in Electron: it runs before the page's own scripts, in a world of its
 * own, in every frame of the page.
 */
import { stopBrowserHabits } from './browserHabits'
import { followTitle } from './title'

export { contextBridge } from './contextBridge'
export { ipcRenderer } from './ipcRenderer'
export { webUtils } from './webUtils'

/** The window's arguments, and those environment variables that its options name. */
export const process = { argv: pageStart.argv, env: pageStart.env, platform: pageStart.platform }

stopBrowserHabits()
followTitle()
