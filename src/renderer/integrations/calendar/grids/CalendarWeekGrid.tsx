import { type CSSProperties, type MouseEvent, useLayoutEffect, useRef } from 'react'
import type { CareerXpDay } from '../../../../types'
import { dayKey, MINUTES_OF_DAY, minuteOfDay } from '../model/days'
import type { LocalTimes } from '../model/eventForm'
import { eventKey, layoutDayLanes } from '../model/eventLayout'
import { dayLabel, hourLabel, weekdayLabel } from '../model/labels'
import { DayNumber, dayMarks } from './DayNumber'
import { EventButton, type GridProps } from './EventButton'

const HOURS = Array.from({ length: 23 }, (_, index) => index + 1)
const SLOT_MINUTES = 30
const MORNING = 7.5 * 60

interface WeekProps extends GridProps {
  days: Date[]
  xpDays?: CareerXpDay[]
  /** The times of the event in the form. */
  draft?: LocalTimes
  onSlot: (day: Date, minute: number) => void
}

export function CalendarWeekGrid(grid: WeekProps) {
  const { days, eventsOn, now, xpDays, draft } = grid
  const scroller = useRef<HTMLDivElement>(null)
  const hours = useRef<HTMLDivElement>(null)
  const draftMinute = draft && minuteOfDay(new Date(draft.start))

  // Opens on the morning, and scrolls to a later hour for the current time or the new event.
  useLayoutEffect(() => {
    const [view, day] = [scroller.current!, hours.current!]
    const perMinute = day.offsetHeight / MINUTES_OF_DAY
    const isOpening = view.scrollTop === 0 && draftMinute === undefined
    if (isOpening) view.scrollTop = MORNING * perMinute
    else if (draftMinute === undefined) return
    const top = (draftMinute ?? minuteOfDay(new Date())) * perMinute
    const room = view.clientHeight - day.offsetTop
    if ((!isOpening && top < view.scrollTop) || top > view.scrollTop + room - 60 * perMinute)
      view.scrollTop = top - room / 2
  }, [draftMinute])

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a week without events has nothing else from which to scroll it
    <div className="integrations-calendar-week" ref={scroller} tabIndex={0}>
      <header>
        <span style={{ gridRow: '1 / span 2' }} />
        {days.map(day => {
          const xp = xpDays?.find(({ date }) => date === dayKey(day))?.xp
          return (
            <div key={dayKey(day)} className="integrations-calendar-day-head" {...dayMarks(day, grid)}>
              <h2>
                {weekdayLabel(day)}
                <DayNumber day={day} now={now} />
                {xp ? <small>+{xp} XP</small> : null}
              </h2>
              <div>
                {eventsOn
                  .get(dayKey(day))
                  ?.filter(event => event.allDay)
                  .map(event => (
                    <EventButton key={eventKey(event)} event={event} grid={grid} shape="chip" />
                  ))}
              </div>
            </div>
          )
        })}
      </header>
      <div className="integrations-calendar-hours" ref={hours}>
        <div aria-hidden="true">
          {HOURS.map(hour => (
            <small key={hour} style={{ top: share(hour * 60) }}>
              {hourLabel(new Date(2001, 0, 1, hour))}
            </small>
          ))}
        </div>
        {days.map(day => (
          <DayColumn key={dayKey(day)} day={day} grid={grid} />
        ))}
      </div>
    </div>
  )
}

function DayColumn({ day, grid }: { day: Date; grid: WeekProps }) {
  const { eventsOn, now, draft, onSlot } = grid
  const key = dayKey(day)
  const { placed, lanes } = layoutDayLanes(eventsOn.get(key) ?? [], day)

  function pickSlot({ currentTarget, clientY }: MouseEvent): void {
    const { top, height } = currentTarget.getBoundingClientRect()
    const minute = ((clientY - top) / height) * MINUTES_OF_DAY
    onSlot(day, Math.floor(minute / SLOT_MINUTES) * SLOT_MINUTES)
  }

  return (
    <section aria-label={dayLabel(day)} data-calendar-day-col={key} {...dayMarks(day, grid)}>
      {/* Keyboard users have "New event" instead. */}
      <div className="integrations-calendar-ground" aria-hidden="true" onClick={pickSlot} />
      {placed.map(({ event, key, start, end, lane, span }) => (
        <EventButton
          key={key}
          event={event}
          grid={grid}
          shape="block"
          style={
            {
              ...between(start, end),
              left: `${(lane / lanes) * 100}%`,
              '--width': `${(span / lanes) * 100}%`,
            } as CSSProperties
          }
        />
      ))}
      {draft?.start.startsWith(key) && (
        <div
          className="integrations-calendar-draft"
          style={between(
            minuteOfDay(new Date(draft.start)),
            draft.end.startsWith(key) ? minuteOfDay(new Date(draft.end)) : MINUTES_OF_DAY,
          )}
        />
      )}
      {key === dayKey(now) && (
        <div className="integrations-calendar-now" style={{ top: share(minuteOfDay(now)) }} />
      )}
    </section>
  )
}

const share = (minutes: number) => `${(minutes / MINUTES_OF_DAY) * 100}%`

const between = (start: number, end: number) => ({
  top: share(start),
  height: `calc(${share(end - start)} - 2px)`,
})
