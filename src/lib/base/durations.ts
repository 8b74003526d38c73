export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
/** 24 hours. A day of the calendar is shorter or longer when the clocks change. */
export const DAY_MS = 24 * HOUR_MS
export const WEEK_MS = 7 * DAY_MS

/** A timer that is set for longer fires at once. */
export const LONGEST_TIMER_MS = 2 ** 31 - 1

/** For what is kept for a while. A moment that lies ahead is not recent: the clock was set back since, perhaps by hours. */
export const isRecent = (at: number, withinMs: number, now = Date.now()): boolean =>
  now >= at && now - at < withinMs
