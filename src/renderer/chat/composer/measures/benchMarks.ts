/** Marks on the page's timeline, for measuring runs only. */
let awaitsFirstDelta = false

export function benchMark(name: string): void {
  if (!window.__NUVRO_BENCH__) return
  try {
    performance.mark(name)
  } catch {
    // A full timeline must not disturb what is measured.
  }
}

export function benchMarkAfterPaint(name: string): void {
  if (window.__NUVRO_BENCH__) requestAnimationFrame(() => requestAnimationFrame(() => benchMark(name)))
}

export function markSendStart(): void {
  awaitsFirstDelta = true
  benchMark('nuvro:send-start')
}

export function markFirstDelta(): void {
  if (!awaitsFirstDelta) return
  awaitsFirstDelta = false
  benchMark('nuvro:first-delta')
  benchMarkAfterPaint('nuvro:first-delta-painted')
}
