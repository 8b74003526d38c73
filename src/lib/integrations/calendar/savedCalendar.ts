/** The last good calendar on the disk. It belongs to the person, and can be read only inside the session guard. */
import type { CalendarEvent } from '../../../types'
import { DAY_MS, HOUR_MS } from '../../base/durations'
import type { CachedCalendar, GoogleCalendarCache } from '../google/cache/calendarCache'
import { type BriefEvent, normalizeCursorCalendarEvents } from './calendarAnswers'
import { normalizeDesktopCalendarEvents, parseEventTime } from './desktopCalendarShape'

const CURSOR_CALENDAR_FRESH_CACHE_MAX_MS = HOUR_MS / 4
const DESKTOP_CALENDAR_CACHE_SERVE_MAX_MS = 7 * DAY_MS

export type FreshCalendar = { events: BriefEvent[]; total: number } & (
  | { loaded: false }
  | ({ loaded: true; snapshotEvents: CalendarEvent[] } & SavedSources)
)

export type SavedSources = Pick<CachedCalendar, 'googleCached' | 'appleCached' | 'updatedAt'>

export async function readDesktopCalendarCacheAny(
  cache: GoogleCalendarCache,
  max: number,
): Promise<CachedCalendar | null> {
  const saved = await cache.read(DESKTOP_CALENDAR_CACHE_SERVE_MAX_MS)
  return saved && { ...saved, events: normalizeDesktopCalendarEvents(saved.events, max) }
}

/** The coming events, if they were read recently. `events` are the few that go into a prompt. */
export async function readFreshCalendar(cache: GoogleCalendarCache, days = 7): Promise<FreshCalendar> {
  const saved = await cache.read(CURSOR_CALENDAR_FRESH_CACHE_MAX_MS)
  if (!saved) return { events: [], total: 0, loaded: false }
  const { googleCached, appleCached, updatedAt } = saved
  const ahead = saved.events.filter(({ start }) => {
    const hours = (parseEventTime(start) - Date.now()) / HOUR_MS
    return hours >= -1 && hours <= days * 24
  })
  const events = normalizeCursorCalendarEvents(ahead)
  return {
    events,
    snapshotEvents: ahead,
    total: ahead.length,
    loaded: true,
    googleCached,
    appleCached,
    updatedAt,
  }
}
