import { MINUTE_MS } from '../../lib/base/durations'

const MINUTES_OF = { y: 525_600, mo: 43_200, w: 10_080, d: 1440, h: 60, m: 1 }

/** Short enough for the end of a row: "now", "5m", "3d". */
export function timeAgo(time: number, now = Date.now()): string {
  const minutes = (now - time) / MINUTE_MS
  const unit = Object.entries(MINUTES_OF).find(([, length]) => minutes >= length)
  return unit ? `${Math.floor(minutes / unit[1])}${unit[0]}` : 'now'
}
