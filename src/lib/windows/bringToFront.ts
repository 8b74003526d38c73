export interface RaisableWindow {
  isMinimized(): boolean
  restore(): void
  show(): void
  focus(): void
}

/** Puts a window before the person, wherever it was. */
export function bringToFront(window: RaisableWindow): void {
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
}
