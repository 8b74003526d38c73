/**
 * The desktop shell. What it offers has the names, signatures and order of events of Electron's API; what it doesn't
 * serve isn't there.
 */
export { app } from './app'
export type { ShellEvent } from './events'
export type { WebFrameMain } from './frames'
export type { Point, Rectangle, Size } from './geometry'
export { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from './ipc'
export type { WebPreferences } from './pageScripts'
export { type Permission, type Session, session } from './session'
export { type WebContents, type WindowOpenHandler, webContents } from './webContents'
export { BrowserWindow, type BrowserWindowOptions } from './window'
