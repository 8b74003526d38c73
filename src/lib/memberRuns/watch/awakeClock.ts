/** Measures the time in which this process could have worked: not before it started, and not while the computer slept. */

export const SAMPLE_MS = 30_000
const SLEEP_DIVERGENCE_MS = 5000
const LATE_SAMPLE_FACTOR = 3
const MAX_SLEEP_SPANS = 500

export interface Clocks {
  now?: () => number
  /** On some systems it stands still in sleep. On the others, sleep shows as a sample that comes late. */
  monotonic?: () => number
}

export function createAwakeClock({ now = Date.now, monotonic = () => performance.now() }: Clocks) {
  const startedAt = now()
  let previous = { wall: startedAt, steady: monotonic() }
  let asleep: { from: number; to: number }[] = []

  return {
    /** To be called every `SAMPLE_MS`. */
    sample(): void {
      const current = { wall: now(), steady: monotonic() }
      const gap = current.wall - previous.wall
      const awake = awakePartOf(gap, current.steady - previous.steady)
      if (gap > awake)
        asleep = [...asleep, { from: previous.wall + awake, to: current.wall }].slice(-MAX_SLEEP_SPANS)
      previous = current
    },

    awakeSince(moment: number): number {
      const [from, to] = [Math.max(moment, startedAt), now()]
      const slept = asleep.reduce(
        (sum, span) => sum + Math.max(0, Math.min(span.to, to) - Math.max(span.from, from)),
        0,
      )
      return Math.max(0, to - from - slept)
    },
  }
}

function awakePartOf(gap: number, steadyGap: number): number {
  if (gap - steadyGap > SLEEP_DIVERGENCE_MS) return Math.max(0, steadyGap)
  return gap > LATE_SAMPLE_FACTOR * SAMPLE_MS ? SAMPLE_MS : gap
}
