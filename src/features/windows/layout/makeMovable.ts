import type { BrowserWindow } from '../../../../shell'

const LEAVE_FULL_SCREEN_MS = 3500

/** Only a window in its normal state keeps new bounds. Fails if it can't leave another state. */
export async function makeMovable(window: BrowserWindow, platform: NodeJS.Platform): Promise<void> {
  if (window.isFullScreen()) await leaveFullScreen(window, platform)
  window.restore()
  window.unmaximize()
}

/** macOS takes some time, and undoes a move that comes earlier. */
async function leaveFullScreen(window: BrowserWindow, platform: NodeJS.Platform): Promise<void> {
  let settle = (_hasLeft: boolean) => {}
  const outcome = new Promise<boolean>(resolve => {
    settle = resolve
  })
  const left = () => settle(true)
  const failed = () => settle(false)
  const timer = setTimeout(failed, LEAVE_FULL_SCREEN_MS)
  window.on('leave-full-screen', left).on('closed', failed)
  try {
    window.setFullScreen(false)
    if (platform !== 'darwin' && !window.isFullScreen()) return
    if (!(await outcome)) throw new Error('The window did not leave full screen.')
  } finally {
    clearTimeout(timer)
    window.off('leave-full-screen', left).off('closed', failed)
  }
}
