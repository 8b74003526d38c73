import type { BrowserWindow } from './window'

/** In the order in which they were opened. */
export const openWindows = new Set<BrowserWindow>()
