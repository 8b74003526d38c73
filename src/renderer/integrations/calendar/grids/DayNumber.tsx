import { dayKey } from '../model/days'
import type { GridProps } from './EventButton'

/** The attributes of a day's column or cell. */
export const dayMarks = (day: Date, { now, unread }: Pick<GridProps, 'now' | 'unread'>) => ({
  'data-today': dayKey(day) === dayKey(now) || undefined,
  'data-weekend': day.getDay() % 6 === 0 || undefined,
  ...(unread.has(dayKey(day)) && { 'data-unread': true, title: 'Too far from today to be loaded' }),
})

export const DayNumber = ({ day, now }: { day: Date; now: Date }) => (
  <time
    className="integrations-calendar-number"
    dateTime={dayKey(day)}
    aria-current={dayKey(day) === dayKey(now) ? 'date' : undefined}
  >
    {day.getDate()}
  </time>
)
