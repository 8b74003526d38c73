import { dayKey, isWithinReach } from '../model/days'

/** What a day's column or cell says of itself. */
export const dayMarks = (day: Date, now: Date) => ({
  'data-today': dayKey(day) === dayKey(now) || undefined,
  'data-weekend': day.getDay() % 6 === 0 || undefined,
  ...(!isWithinReach(day, now) && { 'data-unread': true, title: 'Too far from today to be loaded' }),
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
