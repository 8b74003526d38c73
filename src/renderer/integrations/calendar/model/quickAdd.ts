/** Reads a line such as "Team lunch tomorrow at 1 for 90 min". Each phrase that is understood leaves the title. */

import { MINUTE_MS } from '../../../../lib/base/durations'
import { capitalizeLabel } from '../../../../lib/base/text/capitalizeLabel'
import { addDays, atMinute, localDateTime, MINUTES_OF_DAY, nextWholeHour } from './days'

const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const DAY_WORD = /\b(?:(today|tonight)|tomorrow|tmrw|tmr)\b/i
const DURATION = /\b(?:for\s+)?(\d+(?:\.\d+)?)\s*(?:(hours?|hrs?|h)|minutes?|mins?|m)\b/i
const NAMED_TIME = /\b(?:(noon)|midnight)\b/i
/** The numbers of a "1:1" are no hours. */
const CLOCK_TIME = /(?<!\d:)\b(\d{1,2})(?::(\d{2}))?(?!:\d)\s*(am|pm)?\b/i
const FILLERS = /\b(?:at|on|from|this|the)\b|(?<!\S)@(?!\S)/gi

export interface QuickEvent {
  summary: string
  start: string
  end: string
}

export function parseQuickEventText(text: string, now: Date): QuickEvent {
  let rest = text
  /** A phrase that means nothing stays. */
  function take(phrase: RegExp, read: (match: RegExpExecArray) => number | undefined): number | undefined {
    const match = phrase.exec(rest)
    const value = match ? read(match) : undefined
    if (value !== undefined) rest = rest.replace(phrase, ' ')
    return value
  }

  const isTonight = /\btonight\b/i.test(text)
  let daysAhead = take(DAY_WORD, ([, today]) => (today ? 0 : 1))
  for (const [weekday, name] of WEEKDAYS.entries())
    daysAhead ??= take(
      new RegExp(`\\b(?:next\\s+)?${name}\\b`, 'i'),
      () => (weekday - now.getDay() + 7) % 7 || 7,
    )
  const minutes = take(DURATION, durationOf) ?? 60
  const minute =
    take(NAMED_TIME, ([, noon]) => (noon ? 12 * 60 : 0)) ??
    take(CLOCK_TIME, match => minuteOf(match, isTonight)) ??
    (isTonight ? 19 * 60 : daysAhead && !/\btoday\b/i.test(text) ? 9 * 60 : undefined)

  const start = minute === undefined ? nextWholeHour(now) : atMinute(addDays(now, daysAhead ?? 0), minute)
  return {
    summary: summaryOf(rest),
    start: localDateTime(start),
    end: localDateTime(+start + minutes * MINUTE_MS),
  }
}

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
