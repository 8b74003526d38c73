/**
 * Days and times of day in a sentence, in the person's local time. What isn't understood is never guessed: the answer is
 * null then, and the parser declines.
 */
import { HOUR_MS, MINUTE_MS } from '../../../base/durations'
import { collapseSpaces } from '../../../base/text/plainText'
import { numberFrom, ordinalFrom } from '../grammar/numbers'
import { AMOUNT, DAYS, DURATION, LEFT_OVER, PARTS_OF_DAY, PERIODS, TIMES, WEEKDAYS } from './phrases'

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const LENGTHS = { m: MINUTE_MS, h: HOUR_MS, d: 24 * HOUR_MS, w: 7 * 24 * HOUR_MS }

const FILLERS = /^(?:(?:for|on|at|me|and|please|again|also)\b|\W)*$/i

type Groups = Record<string, string | undefined>

interface TimeOfDay {
  hour: number
  minute: number
}

/** The time that a part of a sentence names. `null` stands for an impossible day or time. */
interface SpokenTime {
  /** Counted from now. */
  ms?: number
  day?: Date | null
  /** If the time has passed, so many days later are meant. With 0 it stays today; a full date never moves. */
  daysToNext?: number
  time?: TimeOfDay | null
}

/**
 * `when`, the words before the subject `matter`, must hold nothing but a time. What it leaves open is looked for in
 * `matter`. Undefined without a day or a time. A day without a time means 9:00.
 */
export function dueMomentOf(when: string, matter: string, now: Date): Date | null | undefined {
  const [asked, told] = [readTime(when, now), readTime(matter, now)]
  const isAsked = Object.keys(asked.said).length > 0
  if (!FILLERS.test(asked.rest) || (!isAsked && isLeftOver(told.rest))) return null

  const { ms, day, time, daysToNext = 1 } = 'ms' in asked.said ? asked.said : { ...told.said, ...asked.said }
  if (ms !== undefined) return new Date(Math.ceil((now.getTime() + ms) / MINUTE_MS) * MINUTE_MS)
  if (day === null || time === null) return null
  if (!day && !time) return undefined
  const due = dayAt(day ?? now, 0, time)
  if (due >= now || (daysToNext === 0 && time)) return due
  return daysToNext > 0 && Number.isFinite(daysToNext) ? dayAt(due, daysToNext, time) : null
}

/** The day that the sentence names, at noon, so that rounding keeps it, and the rest of the sentence. */
export function dayOf(sentence: string, now: Date): { day?: Date; rest: string } | null {
  const { said, rest } = readTime(sentence, now)
  if ('ms' in said || 'time' in said || said.day === null || isLeftOver(rest)) return null
  return { day: said.day && dayAt(said.day, 0, { hour: 12, minute: 0 }), rest }
}

const isLeftOver = (rest: string) => [...LEFT_OVER, ...DAYS].some(phrase => phrase.test(rest))

function dayAt(day: Date, daysLater: number, { hour, minute }: TimeOfDay = { hour: 9, minute: 0 }): Date {
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + daysLater, hour, minute)
}

function readTime(text: string, now: Date): { said: SpokenTime; rest: string } {
  let rest = text
  function take(phrases: RegExp[]): Groups {
    for (const phrase of phrases) {
      const found = phrase.exec(rest)
      if (!found) continue
      rest = collapseSpaces(`${rest.slice(0, found.index)} ${rest.slice(found.index + found[0].length)}`)
      return { ...found.groups }
    }
    return {}
  }
  const { ahead } = take(PERIODS)
  const day = take(DAYS)
  const clock = take(TIMES)
  const part = (
    /^tonight$/i.test(day.today ?? '') ? 'night' : (day.part ?? take(PARTS_OF_DAY).part)
  )?.toLowerCase()
  const said: SpokenTime = {
    ...(ahead && periodFrom(ahead, now)),
    ...(Object.keys(day).length > 0 && dayFrom(day, now)),
    ...((clock.hour || clock.noon || part) && { time: timeFrom(clock, part) }),
  }
  return { said, rest }
}

/** "1 hour and 30 minutes" counts from this minute, "two weeks" in days. */
function periodFrom(ahead: string, now: Date): SpokenTime {
  const ms = durationOf(ahead)!
  return /\b(?:min|hour|hr)/i.test(ahead) ? { ms } : { day: dayAt(now, ms / LENGTHS.d) }
}

/** In milliseconds. Undefined if the text holds anything else. */
export function durationOf(said: string): number | undefined {
  if (!new RegExp(`^${DURATION}$`, 'i').test(said)) return undefined
  const parts = said.toLowerCase().match(new RegExp(AMOUNT, 'g')) ?? []
  return parts.reduce((sum, part) => {
    const [, count = '', unit = ''] = /^(half an|an?|.+?) ([mhdw])/.exec(part) ?? []
    const whole = { a: 1, an: 1, 'half an': 0.5 }[count] ?? numberFrom(count)
    return sum + (whole + (part.endsWith(' half') ? 0.5 : 0)) * LENGTHS[unit as keyof typeof LENGTHS]
  }, 0)
}

/** The coming weekday; said on that very day, "next" means in a week. */
function dayFrom(said: Groups, now: Date): SpokenTime {
  if (said.iso || said.date) return { day: dateFrom(said, now), daysToNext: Number.POSITIVE_INFINITY }
  if (said.today) return { day: now, daysToNext: 0 }
  if (said.tomorrow) return { day: dayAt(now, 1) }
  if (said.overmorrow) return { day: dayAt(now, 2) }
  if (!said.weekday) return { day: dayAt(now, 7) }
  const weekday = WEEKDAYS.indexOf(said.weekday.toLowerCase())
  const fromMonday = (day: number) => (day + 6) % 7
  if (said.week) return { day: dayAt(now, 7 - fromMonday(now.getDay()) + fromMonday(weekday)) }
  const days = (weekday - now.getDay() + 7) % 7
  return { day: dayAt(now, days === 0 && said.next ? 7 : days), daysToNext: 7 }
}

/** Without a year or a month, the next such date is meant. */
function dateFrom({ iso, date = '', month, year, weekday }: Groups, now: Date): Date | null {
  if (iso) return Number.isNaN(Date.parse(iso)) ? null : new Date(`${iso}T00:00`)
  const number = ordinalFrom(date)
  const inMonth = MONTHS.indexOf((month ?? '').slice(0, 3).toLowerCase())
  const today = dayAt(now, 0, { hour: 0, minute: 0 })
  const dates = [0, 1].map(later =>
    month
      ? new Date(Number(year ?? now.getFullYear() + later), inMonth, number)
      : new Date(now.getFullYear(), now.getMonth() + later, number),
  )
  const next = dates.find(day => day >= today && day.getDate() === number)
  return next && (!weekday || WEEKDAYS[next.getDay()] === weekday.toLowerCase()) ? next : null
}

/** "At 3" never means the middle of the night. */
function timeFrom(said: Groups, part = ''): TimeOfDay | null {
  if (said.noon) return { hour: 12, minute: 0 }
  if (!said.hour)
    return (
      { morning: { hour: 9, minute: 0 }, evening: { hour: 20, minute: 0 }, night: { hour: 20, minute: 0 } }[
        part
      ] ?? null
    )
  const hour = numberFrom(said.hour)
  const minutes = (said.minute ?? '0').toLowerCase()
  const minute =
    { half: 30, quarter: 15, 'a quarter': 15 }[minutes] ?? numberFrom(minutes.replace(/ minutes$/, ''))
  const half = said.half?.toLowerCase()
  const isUnclear = part === 'night' && !half && (hour < 6 || hour === 12)
  if (!(hour <= 23 && minute <= 59) || isUnclear || (said.side === 'to' && minutes === 'half')) return null
  const isLate = half
    ? half === 'p'
    : part
      ? part !== 'morning'
      : hour >= 1 && hour <= (said.side === 'to' ? 6 : 5)
  const isTwelve = hour === 12 && (isLate || (!half && !part))
  const hours = hour > 12 || isTwelve ? hour : (hour % 12) + (isLate ? 12 : 0)
  const inDay = hours * 60 + (said.side === 'to' ? -minute : minute)
  return { hour: Math.floor(inDay / 60), minute: inDay % 60 }
}
