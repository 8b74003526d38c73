import { HOUR_MS, MINUTE_MS } from '../../../base/durations'

/** In this time, nobody says more than the next thought reads. */
const LONGEST_AFTER_NEWS_MS = 10 * MINUTE_MS

/**
 * A television talks all night, and each thought about it costs money. So the rest doubles after each thought without
 * news, and a request ends it. News ends it too, if somebody has asked for anything within an hour; else a short rest
 * follows.
 */
export function createRests(cadenceMs: number, now: () => number) {
  let askedAt = now()
  let restMs = 0
  let until = 0
  return {
    areOver: () => now() >= until,
    after({ isNews }: { isNews: boolean }): void {
      const longest = isNews ? LONGEST_AFTER_NEWS_MS : HOUR_MS
      const isAttended = now() - askedAt <= HOUR_MS
      restMs = isNews && isAttended ? 0 : Math.min(longest, 2 * (restMs || cadenceMs))
      until = now() + restMs
    },
    end(): void {
      askedAt = now()
      restMs = 0
      until = 0
    },
  }
}
