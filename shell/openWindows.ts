import type { BrowserWindow } from './window'

/** All open windows, in the order in which they were opened. */
export const openWindows = new Set<BrowserWindow>()
