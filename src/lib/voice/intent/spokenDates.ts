/** Days and times of day in a sentence, in the person's local time. */
import { HOUR_MS, MINUTE_MS } from '../../base/durations'
import { numberAt } from './grammar/numbers'
import { firstMention, mentions } from './grammar/phrase'

const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

/** Nothing when neither a day nor a time was said. A day without a time means 9:00. */
export function dueMomentOf(sentence: string, now: Date): Date | undefined {
  const ms = amountAhead(sentence, 'minutes?') * MINUTE_MS + amountAhead(sentence, 'hours?') * HOUR_MS
  if (ms > 0) return new Date(Math.ceil((now.getTime() + ms) / MINUTE_MS) * MINUTE_MS)
  const days = daysAheadOf(sentence, now) ?? (mentions(sentence, 'next week') ? 7 : undefined)
  const time = timeOfDayOf(sentence)
  if (days === undefined && !time) return undefined
  const due = localMoment(now, days ?? 0, time)
  if (due >= now || mentions(sentence, 'today|tonight')) return due
  return localMoment(now, days === undefined ? 1 : days + 7, time)
}

/** Noon of the day that was said, which is that day however a reader rounds. */
export function dayOf(sentence: string, now: Date): Date | undefined {
  const days = daysAheadOf(sentence, now)
  return days === undefined ? undefined : localMoment(now, days, { hour: 12, minute: 0 })
}

interface TimeOfDay {
  hour: number
  minute: number
}

function localMoment(
  now: Date,
  daysAhead: number,
  { hour, minute }: TimeOfDay = { hour: 9, minute: 0 },
): Date {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + daysAhead, hour, minute)
}

/** "In ten minutes" is 10. */
function amountAhead(sentence: string, unit: string): number {
  if (mentions(sentence, `in half an? (${unit})`)) return 0.5
  const said = firstMention(sentence, `in (N|AMOUNT-WORD|an?) (${unit})`)
  return said ? (numberAt(said, `(N|AMOUNT-WORD) (${unit})`) ?? 1) : 0
}

/** A weekday is the coming one; said on that very day, "next" makes it a week from now. */
function daysAheadOf(sentence: string, now: Date): number | undefined {
  const ahead = amountAhead(sentence, 'days?') + 7 * amountAhead(sentence, 'weeks?')
  if (ahead > 0) return ahead
  if (mentions(sentence, 'tomorrow')) return mentions(sentence, 'day after tomorrow') ? 2 : 1
  if (mentions(sentence, 'today|tonight')) return 0
  const said = firstMention(sentence, '[next] WEEKDAY')?.toLowerCase()
  if (!said) return undefined
  const days = (weekdays.indexOf(said.replace('next ', '')) - now.getDay() + 7) % 7
  return days === 0 && said.startsWith('next') ? 7 : days
}

function timeOfDayOf(sentence: string): TimeOfDay | undefined {
  if (mentions(sentence, 'noon|midday')) return { hour: 12, minute: 0 }
  const clock =
    /\b(\d{1,2})(?::(\d\d))? ?([ap])\.?m\b/i.exec(sentence) ?? /\bat (\d{1,2})(?::(\d\d))?\b/i.exec(sentence)
  if (!clock) return mentions(sentence, 'tonight|evening') ? { hour: 20, minute: 0 } : undefined
  const hour = Number(clock[1])
  const minute = Number(clock[2] ?? 0)
  if (hour > 23 || minute > 59) return undefined
  const half = clock[3]?.toLowerCase() ?? (isAfternoon(sentence, hour) ? 'p' : undefined)
  if (!half || hour > 12) return { hour, minute }
  return { hour: (hour % 12) + (half === 'p' ? 12 : 0), minute }
}

/** Nobody who says "at 3" means the middle of the night. */
const isAfternoon = (sentence: string, hour: number) =>
  mentions(sentence, 'tonight|evening|afternoon') ||
  (hour >= 1 && hour <= 5 && !mentions(sentence, 'morning|night'))
