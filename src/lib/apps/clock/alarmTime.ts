/** Turns a typed time into the moment of an alarm, on this computer's calendar. */
import { textOf, trimmedTextOf } from '../../base/json/fields'
import { ClockInputError } from './clockState'

const TWELVE_HOURS = /^(0?[1-9]|1[0-2])(?::([0-5]\d))?\s*([ap])m$/i
const TWENTY_FOUR_HOURS = /^([01]?\d|2[0-3]):([0-5]\d)$/
const DAYS_TRIED = 3

interface TimeOfDay {
  hour: number
  minute: number
}

export function nextAlarmAt(time: unknown, date: unknown, now: number): number {
  const timeOfDay = parseTime(trimmedTextOf(time))
  if (date !== undefined && date !== '') {
    const moment = momentOn(parseDate(textOf(date)), timeOfDay)
    if (moment === null)
      throw new ClockInputError('That time does not occur on this date. Pick a different time.')
    if (moment <= now) throw new ClockInputError('Choose an alarm time in the future.')
    return moment
  }
  // Starts at noon, so that a clock change never skips or repeats a day.
  const day = new Date(now)
  day.setHours(12, 0, 0, 0)
  for (let tried = 0; tried < DAYS_TRIED; tried++) {
    const moment = momentOn(day, timeOfDay)
    if (moment !== null && moment > now) return moment
    day.setDate(day.getDate() + 1)
  }
  throw new ClockInputError('Choose another alarm time.')
}

function parseTime(text: string): TimeOfDay {
  const [, hour, minute = '0', half] = TWELVE_HOURS.exec(text) ?? TWENTY_FOUR_HOURS.exec(text) ?? []
  if (!hour) throw new ClockInputError('Enter a time like 1:00 PM or 13:00.')
  const afternoon = half?.toLowerCase() === 'p' ? 12 : 0
  return { hour: half ? (Number(hour) % 12) + afternoon : Number(hour), minute: Number(minute) }
}

function parseDate(text: string): Date {
  if (!/^\d{4}-\d\d-\d\d$/.test(text)) throw new ClockInputError('Choose an alarm date.')
  const noon = new Date(`${text}T12:00`)
  // `Date` turns 30 February into a day in March.
  if (noon.getDate() !== Number(text.slice(8))) throw new ClockInputError('Choose a valid alarm date.')
  return noon
}

/** Null if the clocks skip that time. If they repeat it, the first one counts. */
function momentOn(day: Date, { hour, minute }: TimeOfDay): number | null {
  const moment = new Date(day)
  moment.setHours(hour, minute, 0, 0)
  return moment.getHours() === hour && moment.getMinutes() === minute ? moment.getTime() : null
}
