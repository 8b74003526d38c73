import { DAY_MS, MINUTE_MS } from '../../../../lib/base/durations'
import { calendarDaysBetween } from '../../../../lib/base/text/localDay'

const STEP_MS = 15 * MINUTE_MS
const HORIZON_MS = 3 * DAY_MS
const SEND_WINDOW_HOURS = ['09:00', '10:00', '11:00']

/** The next good time to write to people in that zone. Undefined for an unknown zone. */
export function nextSendWindowOpening(after: number, timeZone: string): number | undefined {
  let clock: Intl.DateTimeFormat
  try {
    clock = new Intl.DateTimeFormat('en-GB', { timeZone, timeStyle: 'short' })
  } catch {
    return undefined
  }
  for (let at = (Math.floor(after / STEP_MS) + 1) * STEP_MS; at <= after + HORIZON_MS; at += STEP_MS)
    if (SEND_WINDOW_HOURS.includes(clock.format(at))) return at
  return undefined
}

/** "Today 9am", "Tomorrow 9:30pm", "Fri 2pm". */
export function formatDeskTime(moment: number, now: number): string {
  const date = new Date(moment)
  const days = calendarDaysBetween(now, moment)
  const day =
    days <= 0 ? 'Today' : days === 1 ? 'Tomorrow' : date.toLocaleDateString('en-US', { weekday: 'short' })
  const minutes = date.getMinutes() ? `:${`${date.getMinutes()}`.padStart(2, '0')}` : ''
  return `${day} ${date.getHours() % 12 || 12}${minutes}${date.getHours() < 12 ? 'am' : 'pm'}`
}
