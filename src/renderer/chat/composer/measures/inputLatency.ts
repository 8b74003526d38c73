/** How long a typed character takes to reach the screen. Now and then the main process is told, too. */
import type { Bridge } from '../../../../../bridge/page'

const REPORT_EVERY_MS = 60_000

export type MeasureInputLatency = ReturnType<typeof createInputLatency>

export function createInputLatency(bridge: Pick<Bridge, 'recordInputLatency'>) {
  let reportedAt = Number.NEGATIVE_INFINITY

  /** Comes after the text has changed, with the time stamp of the key. */
  return function measureInputLatency(keyTime: number | undefined): void {
    if (keyTime === undefined || !(keyTime >= 0 && keyTime <= performance.now()) || document.hidden) return
    requestAnimationFrame(() => {
      const firstFrame = performance.now()
      requestAnimationFrame(() => {
        if (document.hidden) return
        const paint = performance.now()
        measure('nuvro:input-to-paint', keyTime, paint)
        measure('nuvro:input-to-first-frame', keyTime, firstFrame)
        measure('nuvro:input-frame-gap', firstFrame, paint)
        if (paint - reportedAt < REPORT_EVERY_MS) return
        reportedAt = paint
        bridge
          .recordInputLatency({ firstFrameMs: firstFrame - keyTime, frameGapMs: paint - firstFrame })
          // One sample less.
          .catch(() => {})
      })
    })
  }
}

function measure(name: string, start: number, end: number): void {
  performance.clearMeasures(name)
  performance.measure(name, { start, end })
}
