/**
 * Polls for what the browser doesn't report and mostly the person changes, such as a window's position. Each look wakes
 * several processes, so the looks are frequent only while the person is using the application's windows.
 */

/**
 * How many frequent looks follow the person's last sign of activity. After them, the looks come this many times more
 * rarely.
 */
const BRISK_LOOKS = 10

const wakers = new Set<() => void>()

/** Call this when the person types or points in a window, or when a window's size or focus has changed. */
export function noteAttention(): void {
  for (const wake of wakers) wake()
}

/** Returns a function that ends the poll. The poll keeps no process alive. */
export function pollWhileAttended(look: () => unknown, everyMs: number): () => void {
  let looksLeft = BRISK_LOOKS
  let timer = setTimeout(tick, everyMs).unref()
  wakers.add(wake)
  return () => {
    wakers.delete(wake)
    clearTimeout(timer)
  }

  function tick() {
    looksLeft--
    timer = setTimeout(tick, looksLeft > 0 ? everyMs : everyMs * BRISK_LOOKS).unref()
    look()
  }

  function wake() {
    const wasResting = looksLeft <= 0
    looksLeft = BRISK_LOOKS
    if (!wasResting) return
    clearTimeout(timer)
    tick()
  }
}
