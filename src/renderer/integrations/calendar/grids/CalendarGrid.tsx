import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useLocalDay, usePoll } from '../../../ui'
import type { Calendar } from '../model/calendar'
import { dayKey, weeksShown } from '../model/days'
import { eventsByDay, isUnread } from '../model/eventLayout'
import { CalendarMonthGrid } from './CalendarMonthGrid'
import { CalendarWeekGrid } from './CalendarWeekGrid'
import './events.css'
import './grids.css'

export function CalendarGrid({ calendar }: { calendar: Calendar }) {
  const { mode, focus, snapshot, selectedKey, career, form, formOpening } = useStore(calendar.state)
  const [now, setNow] = useState(() => new Date())
  usePoll(() => setNow(new Date()), 30_000)
  const localDay = useLocalDay()
  // biome-ignore lint/correctness/useExhaustiveDependencies: in another time zone other moments are midnight.
  const days = useMemo(() => weeksShown(focus, mode).flat(), [focus, mode, localDay])
  const events = snapshot?.events
  const eventsOn = useMemo(() => eventsByDay(events ?? [], days), [events, days])
  const showsAccounts = new Set(events?.flatMap(({ accountId }) => accountId ?? [])).size > 1
  const unread = useMemo(
    () => new Set(days.filter(day => isUnread(day, now, snapshot)).map(dayKey)),
    [days, now, snapshot],
  )
  const shared = { days, eventsOn, unread, now, selectedKey, showsAccounts, onSelect: calendar.toggleEvent }

  return mode === 'week' ? (
    <CalendarWeekGrid
      {...shared}
      xpDays={career?.days}
      draft={formOpening ? form : undefined}
      onSlot={calendar.newEventOn}
    />
  ) : (
    <CalendarMonthGrid
      {...shared}
      focus={focus}
      onCell={calendar.newEventOn}
      onShowDay={day => calendar.turnTo({ mode: 'week', focus: day })}
    />
  )
}
