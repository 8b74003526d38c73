/**
 * The application's icon in the dock or the task bar. It belongs to the windows, so the shell changes it by way of one.
 */
import { openWindows } from './openWindows'
import type { BrowserWindow } from './window'
import { surfaceOf } from './windowSurface'

let badge = ''
let lastBounce = 0

export const dock = {
  /** Shows a number as it is and any other text as a dot; an empty text removes the badge. */
  setBadge(text: string): void {
    badge = text
    const [window] = openWindows
    if (window) showBadge(window)
  },

  /** Asks for the person's attention without taking the focus. Returns -1 if that isn't possible. */
  bounce(_kind?: 'informational'): number {
    // On macOS no program can bounce another program's icon, and our icon is the browser's.
    if (process.platform !== 'linux' || [...openWindows].some(window => window.isFocused())) return -1
    // Some Linux desktops can't do it either.
    import('./system/attention').then(({ demandAttention }) => demandAttention()).catch(() => {})
    return ++lastBounce
  },
}

/** Shows a badge on a new window that was set while no window was open. */
export function keepBadge(window: BrowserWindow): void {
  window.once('ready-to-show', () => badge && showBadge(window))
}

function showBadge(window: BrowserWindow) {
  const count = /^\d*$/.test(badge) ? Number(badge) : ''
  surfaceOf(window)
    .then(surface => surface.run(`navigator.setAppBadge(${count})`))
    // The window has closed, or this desktop shows no badges.
    .catch(() => {})
}
