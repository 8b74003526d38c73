/** The application's icon in the dock or the task bar. It is the icon of its windows, so it is reached through one. */
import { openWindows } from './openWindows'
import type { BrowserWindow } from './window'
import { surfaceOf } from './windowSurface'

let badge = ''
let lastBounce = 0

export const dock = {
  getBadge: (): string => badge,
  /** A number is shown as it is, any other text as a dot; the empty text takes the badge away. */
  setBadge(text: string): void {
    badge = text
    const [window] = openWindows
    if (window) showBadge(window)
  },

  /** Asks for the person's attention without taking the focus. Answers -1 where that can't be done. */
  bounce(_kind?: 'informational'): number {
    // macOS lets no program bounce the icon of another, and ours is the browser's.
    if (process.platform !== 'linux' || [...openWindows].some(window => window.isFocused())) return -1
    // Nor does every Linux desktop offer a way.
    import('./system/attention').then(({ demandAttention }) => demandAttention()).catch(() => {})
    return ++lastBounce
  },
}

/** For a badge that was set while no window was open. */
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
