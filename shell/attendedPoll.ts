/**
 * Polls for what the browser doesn't tell and mostly the person changes, such as a window's place. Each look wakes
 * several processes, so they are frequent only while the person is at the application's windows.
 */

/** So many looks follow the person's last sign. After them, one comes in the time of as many. */
const BRISK_LOOKS = 10

const wakers = new Set<() => void>()

/** The person types or points in a window, or one has changed its size or the focus. */
export function noteAttention(): void {
  for (const wake of wakers) wake()
}

/** Answers what ends the poll. It keeps no process alive. */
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
