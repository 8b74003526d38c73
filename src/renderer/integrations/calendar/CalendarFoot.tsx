import { useStore } from 'zustand'
import type { CareerXpSnapshot } from '../../../types'
import type { Calendar } from './model/calendar'
import { calendarSyncStatusLine } from './model/labels'

/** How up to date the calendar is, and the day's career points. */
export function CalendarFoot({ calendar }: { calendar: Calendar }) {
  const { snapshot, isLoading, career } = useStore(calendar.state)
  const { sources = [], events = [], total = 0 } = snapshot ?? {}
  const status = calendarSyncStatusLine(snapshot ?? { ok: false, events })
  return (
    <footer className="integrations-calendar-foot">
      <span role="status" title={sources.map(({ name, detail }) => `${name}: ${detail}`).join('\n')}>
        {!snapshot && isLoading ? 'Checking calendars…' : status}
        {total > events.length && ` · the ${events.length} events nearest to now, of ${total}`}
      </span>
      {career && <CareerStrip {...career} />}
    </footer>
  )
}

const CareerStrip = ({ metricLabel, todayXp, totalXp, level, nextLevelProgress: next }: CareerXpSnapshot) => (
  <section aria-label="Review my day" title={`${metricLabel}: ${totalXp.toLocaleString()} XP in all`}>
    <strong data-earned={todayXp > 0 || undefined}>+{todayXp.toLocaleString()} XP today</strong>
    <span>Level {level}</span>
    <progress aria-label={`Progress to level ${level + 1}`} max={100} value={next?.percent ?? 0} />
    <span>
      {next?.remainingXp?.toLocaleString()} to level {level + 1}
    </span>
  </section>
)
