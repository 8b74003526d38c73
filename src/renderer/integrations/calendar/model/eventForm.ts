import { isoLocalDateTimeWithOffset } from '../../../../lib/base/text/timeTexts'
import type { CalendarSnapshot } from '../../../../types'
import { atMinute, isSkippedTime, localDateTime, minuteOfDay } from './days'

/** As the inputs hold them, on the person's clock. */
export interface LocalTimes {
  start: string
  end: string
}

export interface EventForm extends LocalTimes {
  summary: string
  /** The `key` of a target; the first one when there is no such. */
  target: string
  location: string
  description: string
}

/** A calendar that takes new events. */
export type CalendarTarget = ReturnType<typeof targetsOf>[number]

/** An hour of the clock: in the night in which it repeats one, the end would else be the start again. */
export const hourFrom = (start: Date): LocalTimes => ({
  start: localDateTime(start),
  end: localDateTime(atMinute(start, minuteOfDay(start) + 60)),
})

/** A new start takes the end along. */
export function withTime(times: LocalTimes, field: keyof LocalTimes, value: string): LocalTimes {
  const length = Date.parse(times.end) - Date.parse(times.start)
  const end = field === 'start' && length > 0 && localDateTime(Date.parse(value) + length)
  return { start: times.start, end: end || times.end, [field]: value }
}

/** What is wrong with the times; empty when nothing is. */
export function timesProblem({ start, end }: LocalTimes): string {
  if ([start, end].some(time => time && isSkippedTime(time)))
    return 'That time is skipped by the clock change. Pick another.'
  return Date.parse(end) > Date.parse(start) ? '' : 'Choose a valid start and end time.'
}

export const timestampsOf = ({ start, end }: LocalTimes) => ({
  start: isoLocalDateTimeWithOffset(new Date(start)),
  end: isoLocalDateTimeWithOffset(new Date(end)),
})

/** Each of several Google accounts is one of its own. */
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
