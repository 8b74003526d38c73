export interface RaisableWindow {
  isMinimized(): boolean
  restore(): void
  show(): void
  focus(): void
}

/** Shows a window in front of all others, even if it was minimized or hidden. */
export function bringToFront(window: RaisableWindow): void {
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
}
