/**
 * The calendars on this Mac. Calendar.app takes many seconds for a scan, so callers share one, and a good one is
 * reused.
 */
import type { CalendarEvent } from '../../../types'
import { isRecent, MINUTE_MS } from '../../base/durations'
import type { RunAppleScript, RunJavaScript } from '../../base/process/runAppleScript'
import { scriptRefusal } from '../../security/scriptRefusal'
import {
  createScript,
  PROBE_SCRIPT,
  parseAppleCalendarRows,
  parseCreatedEvent,
  scanScript,
} from './appleScripts'
import { failedRead, ONLY_ON_MAC, type SourceRead } from './calendarSources'
import { type CalendarWindow, desktopCalendarEventCap, isWideWindow } from './desktopCalendarShape'
import { readEventStore } from './eventKit'
import type { NewEvent } from './newEvent'

const APPLE_CALENDAR_FETCH_TTL_MS = 3 * MINUTE_MS
const ABSENT: SourceRead = { ok: true, connected: false, events: [], total: 0 }

export interface AppleCalendarNeeds {
  isMac: boolean
  /** True if nothing must be read. */
  isDisabled: boolean
  runAppleScript: RunAppleScript
  runJavaScript: RunJavaScript
  now?: () => number
}

export type AppleCalendar = ReturnType<typeof createAppleCalendar>

export function createAppleCalendar({
  isMac,
  isDisabled,
  runAppleScript,
  runJavaScript,
  now = Date.now,
}: AppleCalendarNeeds) {
  const appleCalendarFetchCache = new Map<string, { read: Promise<SourceRead>; isGood: () => boolean }>()

  async function scan(window: CalendarWindow): Promise<SourceRead> {
    if (isDisabled || !isMac) return ABSENT
    const span = window.pastDays + window.days
    const stored = await readEventStore(runJavaScript, window, now())
    // Calendar.app knows only the first date of a repeating event, but every application may ask it.
    const run = stored.ok
      ? stored
      : await runAppleScript(scanScript(window), isWideWindow(span) ? 20_000 : 9000)
    if (run.ok) {
      const events = parseAppleCalendarRows(run.stdout, desktopCalendarEventCap(span))
      return { ok: true, connected: true, events, total: events.length }
    }
    const isOnlySlow = /timed out/i.test(run.error) && (await runAppleScript(PROBE_SCRIPT, 4000)).ok
    return isOnlySlow
      ? { ...ABSENT, connected: true, error: 'Apple Calendar is reachable, but event expansion timed out.' }
      : failedRead(scriptRefusal(run.error) || 'Could not read Apple Calendar.')
  }

  return {
    /** Never rejects. */
    loadAppleDesktopCalendarEvents(window: CalendarWindow): Promise<SourceRead> {
      const key = `${window.days}:${window.pastDays}`
      const known = appleCalendarFetchCache.get(key)
      if (known?.isGood()) return known.read
      const entry = {
        isGood: () => true,
        read: scan(window)
          .catch(() => failedRead('Apple Calendar did not answer.'))
          .then(read => {
            const readAt = now()
            entry.isGood = () => read.ok && isRecent(readAt, APPLE_CALENDAR_FETCH_TTL_MS, now())
            return read
          }),
      }
      appleCalendarFetchCache.set(key, entry)
      return entry.read
    },

    async createAppleCalendarEvent(event: NewEvent): Promise<CalendarEvent> {
      if (!isMac) throw new Error(ONLY_ON_MAC)
      const run = await runAppleScript(createScript(event), 10_000)
      // Cleared even after a failure: a script that timed out may have created the event.
      appleCalendarFetchCache.clear()
      if (!run.ok) throw new Error(scriptRefusal(run.error) || 'Could not create Apple Calendar event.')
      return parseCreatedEvent(run.stdout, event)
    },
  }
}
