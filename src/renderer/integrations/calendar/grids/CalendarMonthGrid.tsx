import { useLayoutEffect, useRef } from 'react'
import { dayKey } from '../model/days'
import { eventKey } from '../model/eventLayout'
import { dayLabel, weekdayLabel } from '../model/labels'
import { DayNumber, dayMarks } from './DayNumber'
import { EventButton, type GridProps } from './EventButton'

const MOST_CHIPS = 3

interface MonthProps extends GridProps {
  days: Date[]
  focus: Date
  onCell: (day: Date) => void
  onShowDay: (day: Date) => void
}

export function CalendarMonthGrid(grid: MonthProps) {
  const { days, focus, eventsOn, now, onCell, onShowDay } = grid
  const month = useRef<HTMLDivElement>(null)
  // In a small window not all weeks are visible.
  useLayoutEffect(() => {
    month.current
      ?.querySelector(`[data-calendar-cell="${dayKey(focus)}"]`)
      ?.scrollIntoView({ block: 'nearest' })
  }, [focus])
  return (
    <div className="integrations-calendar-month" ref={month}>
      {days.slice(0, 7).map(day => (
        <h2 key={day.getDay()}>{weekdayLabel(day)}</h2>
      ))}
      {days.map(day => {
        const events = eventsOn.get(dayKey(day)) ?? []
        return (
          <section
            key={dayKey(day)}
            aria-label={dayLabel(day)}
            data-calendar-cell={dayKey(day)}
            data-outside={day.getMonth() !== focus.getMonth() || undefined}
            {...dayMarks(day, grid)}
          >
            <div className="integrations-calendar-ground" aria-hidden="true" onClick={() => onCell(day)} />
            <DayNumber day={day} now={now} />
            {events.slice(0, MOST_CHIPS).map(event => (
              <EventButton key={eventKey(event)} event={event} grid={grid} shape="chip" />
            ))}
            {events.length > MOST_CHIPS && (
              <button type="button" className="integrations-calendar-more" onClick={() => onShowDay(day)}>
                +{events.length - MOST_CHIPS} more
              </button>
            )}
          </section>
        )
      })}
    </div>
  )
}
