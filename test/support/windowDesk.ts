/** Windows of the shell without a browser: they keep their place and state, and report changes like real ones. */
import { EventEmitter } from 'node:events'
import { vi } from 'vitest'
import type { BrowserWindow, Rectangle } from '../../shell'

let lastId = 0

export type DeskWindow = ReturnType<typeof deskWindow>

export function deskWindow(bounds: Rectangle = { x: 0, y: 0, width: 960, height: 720 }) {
  const state = { bounds, fullScreen: false, closed: false, pid: 1000 + ++lastId }
  const webContents = Object.assign(new EventEmitter(), {
    id: lastId,
    isDestroyed: () => state.closed,
    getOSProcessId: () => state.pid,
    getFrameProcessIds: () => [state.pid],
    reload: vi.fn(),
    reloadIgnoringCache: vi.fn(),
  })
  const events = new EventEmitter()
  const window = Object.assign(events, {
    state,
    webContents,
    loadURL: vi.fn(async (_address: string) => {}),
    getBounds: () => state.bounds,
    getNormalBounds: () => state.bounds,
    setBounds(bounds: Rectangle) {
      state.bounds = bounds
      events.emit('move')
    },
    isFullScreen: () => state.fullScreen,
    /** As on a Mac: nothing happens until the test says 'leave-full-screen'. */
    setFullScreen() {},
    isMaximized: () => false,
    isFocused: () => false,
    isDestroyed: () => state.closed,
    restore() {},
    unmaximize() {},
    close() {
      state.closed = true
      events.emit('closed')
    },
  })
  return window as typeof window & BrowserWindow
}

/** A screen with one display. */
export function deskScreen(workArea: Rectangle) {
  const display = () => ({ id: 1, bounds: workArea, workArea, scaleFactor: 1 })
  return {
    getCursorScreenPoint: () => undefined,
    getPrimaryDisplay: display,
    getDisplayMatching: display,
    getDisplayNearestPoint: display,
  }
}
