import { isoLocalDateTimeWithOffset } from '../../../../lib/base/text/timeTexts'
import type { CalendarSnapshot } from '../../../../types'
import { atMinute, isSkippedTime, localDateTime, minuteOfDay } from './days'

/** Input values on the local clock. */
export interface LocalTimes {
  start: string
  end: string
}

export interface EventForm extends LocalTimes {
  summary: string
  /** The `key` of a target; if unknown, the first target is used. */
  target: string
  location: string
  description: string
}

/** A calendar that takes new events. */
export type CalendarTarget = ReturnType<typeof targetsOf>[number]

/** One hour on the clock: when the clock repeats an hour, adding 60 minutes would end at the start time again. */
export const hourFrom = (start: Date): LocalTimes => ({
  start: localDateTime(start),
  end: localDateTime(atMinute(start, minuteOfDay(start) + 60)),
})

/** Changing the start also moves the end. */
export function withTime(times: LocalTimes, field: keyof LocalTimes, value: string): LocalTimes {
  const length = Date.parse(times.end) - Date.parse(times.start)
  const end = field === 'start' && length > 0 && localDateTime(Date.parse(value) + length)
  return { start: times.start, end: end || times.end, [field]: value }
}

/** The error in the times; empty if there is none. */
export function timesProblem({ start, end }: LocalTimes): string {
  if ([start, end].some(time => time && isSkippedTime(time)))
    return 'That time is skipped by the clock change. Pick another.'
  return Date.parse(end) > Date.parse(start) ? '' : 'Choose a valid start and end time.'
}

export const timestampsOf = ({ start, end }: LocalTimes) => ({
  start: isoLocalDateTimeWithOffset(new Date(start)),
  end: isoLocalDateTimeWithOffset(new Date(end)),
})

/** Each Google account is a separate target. */
export function targetsOf(snapshot: CalendarSnapshot | undefined) {
  const { sources = [], accounts = [], events = [] } = snapshot ?? {}
  const addressOf = (account: string) =>
    events.find(event => event.accountId === account)?.accountEmail ?? account
  return sources
    .filter(source => source.writable)
    .flatMap(({ id: provider, name, local }) =>
      (local || accounts.length === 0 ? [undefined] : accounts).map(accountId => ({
        key: `${provider}:${accountId ?? ''}`,
        name: accountId && accounts.length > 1 ? `${name} (${addressOf(accountId)})` : name,
        provider,
        accountId,
      })),
    )
}

export const chosenTarget = (targets: CalendarTarget[], { target }: EventForm): CalendarTarget | undefined =>
  targets.find(({ key }) => key === target) ?? targets[0]
