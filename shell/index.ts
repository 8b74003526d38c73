/**
 * The desktop shell. What it offers has the names, signatures and order of events of Electron's API; what it doesn't
 * serve isn't there.
 */
export { app } from './app'
export { clipboard } from './clipboard'
export { dialog } from './dialog'
export type { ShellEvent } from './events'
export { shell } from './external'
export type { WebFrameMain } from './frames'
export type { Point, Rectangle, Size } from './geometry'
export { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from './ipc'
export { nativeTheme } from './nativeTheme'
export type { WebPreferences } from './pageScripts'
export { powerMonitor } from './powerMonitor'
export { screen } from './screen'
export { type Permission, type Session, session } from './session'
export { type WebContents, type WindowOpenHandler, webContents } from './webContents'
export { BrowserWindow, type BrowserWindowOptions } from './window'
