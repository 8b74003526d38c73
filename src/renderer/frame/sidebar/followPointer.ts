/** Follows a pressed pointer anywhere in the window until it is let go. Escape and the system can call the drag off. */
export function followPointer(
  onMove: (event: PointerEvent) => void,
  onEnd: (isDropped: boolean) => void,
): void {
  const drag = new AbortController()
  const { signal } = drag
  const end = (isDropped: boolean) => {
    drag.abort()
    onEnd(isDropped)
  }
  window.addEventListener('pointermove', onMove, { signal })
  window.addEventListener('pointerup', () => end(true), { signal })
  window.addEventListener('pointercancel', () => end(false), { signal })
  window.addEventListener('keydown', ({ key }) => key === 'Escape' && end(false), { signal })
}
