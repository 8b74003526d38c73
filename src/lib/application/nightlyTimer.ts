import { HOUR_MS, MINUTE_MS } from '../base/durations'
import { localDayKey } from '../base/text/localDay'

const NIGHTLY_HOUR = 4

/**
 * Starts a job at every local 04:00, without keeping the application alive. Answers the function that ends it. It looks at
 * the clock again and again: a long timer stands still while the computer sleeps, and knows nothing of a flight.
 */
export function everyNight(job: () => void): () => void {
  let latest = latestNight()
  const timer = setInterval(() => {
    const night = latestNight()
    const isNext = night > latest
    // Also an earlier one, after a flight to the west or a clock that was ahead.
    latest = night
    if (isNext) job()
  }, MINUTE_MS).unref()
  return () => clearInterval(timer)
}

/** The day on which it was last 04:00. */
function latestNight(): string {
  const now = new Date()
  return localDayKey(now.getHours() >= NIGHTLY_HOUR ? now : +now - NIGHTLY_HOUR * HOUR_MS)
}
