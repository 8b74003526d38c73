/** Times in words, in the person's locale and in the zone where their computer is now. */
import { MINUTE_MS } from '../durations'

/**
 * A format is slow to make, so it is made once, when it is first needed. One of the machine's own zone would keep the
 * zone of that moment, also after a flight; so it writes in UTC what the clock on the wall shows. Empty for what is no time.
 */
export function localFormat(options: Intl.DateTimeFormatOptions): (time: Date | number) => string {
  let format: Intl.DateTimeFormat | undefined
  return time => {
    const date = new Date(time)
    if (Number.isNaN(+date)) return ''
    format ??= new Intl.DateTimeFormat(undefined, { ...options, timeZone: 'UTC' })
    return format.format(+date - date.getTimezoneOffset() * MINUTE_MS)
  }
}

/** `localFormat` for dates, with the year unless it is this one: an old time must not read like one of this week. */
export function localDateFormat(
  options: Intl.DateTimeFormatOptions,
): (time: Date | number, now?: Date | number) => string {
  const [ofThisYear, ofAnother] = [localFormat(options), localFormat({ ...options, year: 'numeric' })]
  return (time, now = Date.now()) =>
    (new Date(time).getFullYear() === new Date(now).getFullYear() ? ofThisYear : ofAnother)(time)
}
