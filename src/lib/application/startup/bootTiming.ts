/**
 * How long each phase of this launch took, and the gate that keeps work the first window doesn't need out of the way
 * until that window has painted.
 */

export type BootMarks = Record<string, unknown>

export interface BootTimingOptions {
  startedAt: number
  /** How long the process had been running when its own code began. */
  uptimeMs: number
  now?: () => number
  firstPaintCapMs?: number
  afterPaintDelayMs?: number
}

export interface BootTiming {
  marks: BootMarks
  markFirstPaint: () => void
  /** Runs the work a moment after the first page has loaded, or when none has loaded for too long. */
  afterFirstPaint: (work: () => unknown) => void
  /** Notes under this name how long the start has taken so far. */
  markSince: (name: string) => void
  /** Notes what the marker of the launch before tells about this one, and passes it on. */
  noteMarker: (marker: unknown, version: string) => unknown
}

export function createBootTiming({
  startedAt,
  uptimeMs,
  now = Date.now,
  firstPaintCapMs = 10_000,
  afterPaintDelayMs = 1_500,
}: BootTimingOptions): BootTiming {
  const marks: BootMarks = { processToMainMs: Math.round(uptimeMs) }
  let markFirstPaint = () => {}
  const firstPaint = new Promise<void>(resolve => {
    markFirstPaint = resolve
    setTimeout(resolve, firstPaintCapMs).unref()
  })

  return {
    marks,
    markFirstPaint: () => markFirstPaint(),
    async afterFirstPaint(work) {
      await firstPaint
      await new Promise(resolve => setTimeout(resolve, afterPaintDelayMs).unref())
      try {
        await work()
      } catch {
        // Background jobs log their own failures.
      }
    },
    markSince(name) {
      marks[name] = now() - startedAt
    },
    noteMarker(marker, version) {
      const known = typeof marker === 'object' && marker !== null
      marks.firstRun = !known
      marks.newVersion = known && (marker as { version?: unknown }).version !== version
      return marker
    },
  }
}

/** The marks as telemetry may carry them: plain names with numbers or yes and no, so no text can slip in. */
export function numericMarks(marks: BootMarks): Record<string, number | boolean> {
  const plainMarks: Record<string, number | boolean> = {}
  for (const [name, value] of Object.entries(marks)) {
    if (!/^[A-Za-z]{1,40}$/.test(name)) continue
    if (typeof value === 'boolean') plainMarks[name] = value
    else if (typeof value === 'number' && Number.isFinite(value))
      plainMarks[name] = Math.max(0, Math.round(value))
  }
  return plainMarks
}
