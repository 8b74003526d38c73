/** Reads a line such as "Team lunch tomorrow at 1 for 90 min". Each understood phrase is removed from the title. */

import { MINUTE_MS } from '../../../../lib/base/durations'
import { capitalizeLabel } from '../../../../lib/base/text/capitalizeLabel'
import { calendarDaysBetween } from '../../../../lib/base/text/localDay'
import { addDays, atMinute, dayKey, localDateTime, MINUTES_OF_DAY, nextWholeHour } from './days'

const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const DAY_WORD = /\b(?:(today|tonight)|tomorrow|tmrw|tmr)\b/i
const DURATION = /\b(?:for\s+)?(\d+(?:\.\d+)?)\s*(?:(hours?|hrs?|h)|minutes?|mins?|m)\b/i
const NAMED_TIME = /\b(?:(noon)|midnight)\b/i
/** The numbers in "1:1" or "1/2" aren't hours. */
const CLOCK = '(\\d{1,2})(?::(\\d{2}))?(?![:/]\\d)\\s*(am|pm)?\\b'
const CLOCK_TIME = new RegExp(`(?<!\\d[:/])\\b${CLOCK}`, 'i')
/** A certain time, beside which other numbers are none, as in "3 apples at 10am". Doesn't match the end of a range. */
const SURE_TIME = new RegExp(`(?<!\\d:|\\d\\s*(?:[-–]|to)\\s*)\\b(?=\\d+(?::|\\s*[ap]m\\b))${CLOCK}`, 'i')
/** In "3 March launch at 2", the 3 is no time. */
const TIME_AFTER_AT = new RegExp(`(?<=(?:\\bat|(?<!\\S)@)\\s*)${CLOCK}`, 'i')
const FILLERS = /\b(?:at|on|from|this|the)\b|(?<!\S)@(?!\S)/gi

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const MONTH =
  '(jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)\\b\\.?'
const DAY = '(\\d{1,2})(?:st|nd|rd|th)?'
const YEAR = '(?:,?\\s+(\\d{4})\\b)?'
const DAY_AND_MONTH = new RegExp(`\\b${DAY}\\.?\\s+(?:of\\s+)?${MONTH}${YEAR}`, 'i')
const MONTH_AND_DAY = new RegExp(`\\b${MONTH}\\s+${DAY}\\b(?!:)${YEAR}`, 'i')
const ISO_DATE = /\b(\d{4})-(\d{2})-(\d{2})\b/
const DOTTED_DATE = /(?<![\d.])(\d{1,2})\.(\d{1,2})\.(\d{4}|\d{2})?(?!\d)/
const SLASHED_DATE = /(?<![\d/])(\d{1,2})\/(\d{1,2})(?:\/(\d{4}|\d{2}))?(?![\d/])/
/** A day without a clock change. */
const ANY_DAY = new Date(2001, 0, 1)

type Take = (phrase: RegExp, read: (match: RegExpExecArray) => number | undefined) => number | undefined

export interface QuickEvent {
  summary: string
  start: string
  end: string
}

export function parseQuickEventText(text: string, now: Date): QuickEvent {
  let rest = text
  /** A phrase without a valid meaning stays in the title. */
  const take: Take = (phrase, read) => {
    const match = phrase.exec(rest)
    const value = match ? read(match) : undefined
    if (value !== undefined) rest = rest.replace(phrase, ' ')
    return value
  }

  const isTonight = /\btonight\b/i.test(text)
  let daysAhead = take(DAY_WORD, ([, today]) => (today ? 0 : 1))
  // Beside a word for the day, a date must mean the same day. Other numbers are none: "Sprint 1/2 review tomorrow".
  if (daysAhead !== undefined) takeDate(take, now, { daysAhead })
  else {
    const weekday = takeWeekday(take, now)
    daysAhead = takeDate(take, now, { weekday }) ?? weekday
  }
  const minutes = take(DURATION, durationOf) ?? 60
  const minute =
    take(NAMED_TIME, ([, noon]) => (noon ? 12 * 60 : 0)) ??
    take(SURE_TIME, match => minuteOf(match, isTonight)) ??
    take(TIME_AFTER_AT, match => minuteOf(match, isTonight)) ??
    take(CLOCK_TIME, match => minuteOf(match, isTonight)) ??
    (isTonight ? 19 * 60 : daysAhead && !/\btoday\b/i.test(text) ? 9 * 60 : undefined)

  // Written as text, so that a time which the clock skips on that day is reported and not moved.
  const start =
    minute === undefined
      ? localDateTime(nextWholeHour(now))
      : `${dayKey(addDays(now, daysAhead ?? 0))}T${localDateTime(atMinute(ANY_DAY, minute)).slice(11)}`
  return {
    summary: summaryOf(rest),
    start,
    end: localDateTime(Date.parse(start) + minutes * MINUTE_MS),
  }
}

/** The number of days until the named weekday. */
function takeWeekday(take: Take, now: Date): number | undefined {
  for (const [weekday, name] of WEEKDAYS.entries()) {
    const phrase = new RegExp(`\\b(?:next\\s+)?${name}\\b`, 'i')
    const ahead = take(phrase, () => (weekday - now.getDay() + 7) % 7 || 7)
    if (ahead !== undefined) return ahead
  }
}

/** The number of days until a written date. Without a year, the next such date is meant. */
function takeDate(
  take: Take,
  now: Date,
  { daysAhead, weekday }: { daysAhead?: number; weekday?: number },
): number | undefined {
  const daysUntil = (day: number, month: number, writtenYear?: string): number | undefined => {
    const dateIn = (year: number) => new Date(year, month - 1, day)
    const ahead = (year: number) => calendarDaysBetween(+now, +dateIn(year))
    // The next 29 February may be eight years away.
    const years = writtenYear
      ? [Number(writtenYear.padStart(4, '20'))]
      : Array.from({ length: 9 }, (_, later) => now.getFullYear() + later).filter(year => ahead(year) >= 0)
    const year = years.find(year => dateIn(year).getDate() === day && dateIn(year).getMonth() === month - 1)
    const found = year && ahead(year)
    return (daysAhead ?? found) === found ? found : undefined
  }
  const monthOf = (name: string) => MONTHS.indexOf(name.slice(0, 3).toLowerCase()) + 1
  return (
    take(ISO_DATE, ([, year, month, day]) => daysUntil(Number(day), Number(month), year)) ??
    take(DAY_AND_MONTH, ([, day, month, year]) => daysUntil(Number(day), monthOf(month!), year)) ??
    take(MONTH_AND_DAY, ([, month, day, year]) => daysUntil(Number(day), monthOf(month!), year)) ??
    take(DOTTED_DATE, ([, day, month, year]) => daysUntil(Number(day), Number(month), year)) ??
    take(SLASHED_DATE, ([, first, second, year]) => {
      const [day, month] = isMonthFirst() ? [second, first] : [first, second]
      const ahead = daysUntil(Number(day), Number(month), year)
      // If the text names another weekday, the numbers are no date: "Sprint 1/2 review friday".
      return weekday === undefined || ((ahead ?? 0) - weekday) % 7 === 0 ? ahead : undefined
    })
  )
}

/** Whether "1/2" means 2 January in the person's language. */
const isMonthFirst = (): boolean =>
  new Intl.DateTimeFormat(undefined, { month: 'numeric', day: 'numeric' }).formatToParts()[0]?.type ===
  'month'

function durationOf([, amount, inHours]: RegExpExecArray): number | undefined {
  const minutes = Math.round(Number(amount) * (inHours ? 60 : 1))
  return minutes >= 1 && minutes <= MINUTES_OF_DAY ? minutes : undefined
}

function minuteOf(
  [, hours, minutes = '0', half = '']: RegExpExecArray,
  isTonight: boolean,
): number | undefined {
  let hour = Number(hours)
  const isLate = half ? /pm/i.test(half) : hour >= 1 && (hour <= 7 || isTonight)
  if (isLate && hour < 12) hour += 12
  else if (/am/i.test(half) && hour === 12) hour = 0
  return hour <= 23 && Number(minutes) <= 59 ? hour * 60 + Number(minutes) : undefined
}

function summaryOf(rest: string): string {
  const words = rest
    .replace(FILLERS, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[-–—:,. ]+|[-–—:,. ]+$/g, '')
  return capitalizeLabel(words) || 'New event'
}
