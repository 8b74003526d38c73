import type { CSSProperties } from 'react'
import type { CalendarEvent } from '../../../../types'
import { eventKey, phaseOf } from '../model/eventLayout'
import { eventTimeLabel, startLabel, titleOf } from '../model/labels'

/** What both grids need to show their events. */
export interface GridProps {
  eventsOn: ReadonlyMap<string, CalendarEvent[]>
  /** The keys of days whose events aren't known. */
  unread: ReadonlySet<string>
  now: Date
  selectedKey?: string
  /** True if the person has several Google accounts. */
  showsAccounts: boolean
  onSelect: (event: CalendarEvent) => void
}

interface EventButtonProps {
  event: CalendarEvent
  grid: GridProps
  /** A block spans its hours; a chip is one line. */
  shape: 'block' | 'chip'
  style?: CSSProperties
}

export function EventButton({ event, grid, shape, style }: EventButtonProps) {
  const key = eventKey(event)
  const account = grid.showsAccounts && event.accountId && ` (${event.accountEmail || event.accountId})`
  return (
    <button
      type="button"
      className="integrations-calendar-event"
      style={style}
      title={`${titleOf(event)} · ${eventTimeLabel(event)}`}
      aria-pressed={key === grid.selectedKey}
      data-calendar-block={key}
      data-shape={shape}
      data-source={event.source}
      data-all-day={event.allDay || undefined}
      data-phase={phaseOf(event, grid.now)}
      onClick={() => grid.onSelect(event)}
    >
      <span>
        <strong>
          {titleOf(event)}
          {account && <small>{account}</small>}
        </strong>
        {!event.allDay && <time>{startLabel(event)}</time>}
        {shape === 'block' && event.location && <small>{event.location}</small>}
      </span>
    </button>
  )
}
