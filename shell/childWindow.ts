/** A window that belongs to another one: it opens over that window, stays in front of it and closes with it. */
import type { EngineWindow } from './browser/engine'
import { gone } from './browser/targets'
import type { Rectangle, Size } from './geometry'
import type { BrowserWindow } from './window'

export const centred = ({ width, height }: Size, over: Rectangle): Rectangle => ({
  x: Math.round(over.x + (over.width - width) / 2),
  y: Math.round(over.y + (over.height - height) / 2),
  width,
  height,
})

/**
 * Keeps a child window in front of its parent. The parent's page must still get the click that brings the parent
 * forward: if the browser ignored its input, the page wouldn't notice the focus either, and the child would stay
 * behind.
 */
export function keepInFront(window: EngineWindow, parent: Pick<BrowserWindow, 'isDestroyed' | 'on' | 'off'>) {
  const comeForward = () => void window.page.send('Page.bringToFront').catch(gone)
  const leave = () => void window.close().catch(gone)
  parent.on('focus', comeForward)
  parent.on('closed', leave)
  if (parent.isDestroyed()) leave()
  void window.closed.then(() => {
    parent.off('focus', comeForward)
    parent.off('closed', leave)
  })
}
