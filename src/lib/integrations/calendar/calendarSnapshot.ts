/**
 * One calendar from both sources: live if possible, else saved, else with the reason for the failure. Saved events are
 * the person's own, so a project with a business never reads or writes them.
 */
import type { CalendarEvent, CalendarSnapshot } from '../../../types'
import type { GetConfigPayload, MainConfig } from '../../account/configuration'
import type { GoogleApiJson } from '../../backend/apiJson'
import { within } from '../../base/async/within'
import { messageOf } from '../../base/errors'
import type { Fields } from '../../base/json/fields'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { CALENDAR_NOT_CONNECTED, CALENDAR_UNREACHED } from '../failureTexts'
import type { GoogleCaches } from '../google/cache/googleCaches'
import { recoverCalendarTrust } from '../google/cache/recoverCalendarTrust'
import type { AppleCalendar } from './appleCalendar'
import { desktopCalendarSources, failedRead, type SourceRead, type SourceState } from './calendarSources'
import {
  APPLE_CALENDAR,
  type CalendarWindow,
  desktopCalendarEventCap,
  mergeDesktopCalendarEvents,
  normalizeDesktopCalendarEvents,
  systemTimeZone,
  WIDEST_WINDOW,
} from './desktopCalendarShape'
import type { GoogleCalendar, GoogleRead } from './googleCalendar'
import { readDesktopCalendarCacheAny, readFreshCalendar, type SavedSources } from './savedCalendar'

const APPLE_HEAD_START_MS = 500
const APPLE_IS_PENDING = 'Apple Calendar is still loading. Saved events may be out of date.'
const NOTHING = { ok: false, connected: false, events: [], total: 0 } satisfies CalendarSnapshot

export interface SnapshotRequest extends Partial<CalendarWindow> {
  /** Reads only the saved copy, for a fast first display. */
  cacheOnly?: boolean
  waitForApple?: boolean
  businessId?: string
}

export interface CalendarSnapshotNeeds {
  isMac: boolean
  caches: GoogleCaches
  getConfigPayloadAsync: GetConfigPayload
  googleApiJson: GoogleApiJson
  integrationConnectedHint: (name: string, config: MainConfig) => Promise<boolean | null>
  noteCalendarSnapshot: (snapshot: { ok: true; events: CalendarEvent[] }) => Promise<unknown>
  logTelemetry: LogTelemetry
}

/** One running request. */
interface Reading extends CalendarWindow {
  cap: number
  businessId: string
  log(facts: Fields): void
}

interface Reads {
  google: GoogleRead
  apple: SourceRead
}

export function createCalendarSnapshots(
  needs: CalendarSnapshotNeeds,
  { loadGoogleDesktopCalendarEvents }: GoogleCalendar,
  { loadAppleDesktopCalendarEvents }: AppleCalendar,
) {
  const { googleCalendarCache: cache, googleMailCache } = needs.caches
  const sourcesOf = (google: SourceState, apple: SourceState) =>
    desktopCalendarSources({ google, apple }, needs.isMac)
  const readSaved = async ({ businessId, cap }: Reading) =>
    businessId ? null : readDesktopCalendarCacheAny(cache, cap)

  const savedAnswer = (
    saved: SavedSources,
    events: CalendarEvent[],
    google?: SourceState,
    apple?: SourceState,
  ) => ({
    ok: true,
    connected: true,
    stale: true,
    provider: 'calendar-cache',
    sources: sourcesOf(
      { ...google, connected: saved.googleCached },
      { ...apple, connected: saved.appleCached },
    ),
    events,
    total: events.length,
    updatedAt: saved.updatedAt,
    timezone: systemTimeZone(),
  })

  async function instantSnapshot(reading: Reading): Promise<CalendarSnapshot> {
    const saved = await readSaved(reading)
    if (!saved) return { ...NOTHING, cached: false }
    reading.log({ ok: true, cached: true, count: saved.events.length, ageMs: saved.ageMs })
    return { ...savedAnswer(saved, saved.events), cached: true, total: saved.total }
  }

  async function liveSnapshot(reading: Reading, waitForApple: boolean): Promise<CalendarSnapshot> {
    const { businessId, cap, days } = reading
    let generation = await cache.snapshot()
    const config = await needs.getConfigPayloadAsync({ includeCli: false })
    if (!businessId)
      generation = await recoverCalendarTrust(generation, googleMailCache, cache, config, needs.googleApiJson)

    const scan = loadAppleDesktopCalendarEvents(reading)
    const google = await loadGoogleDesktopCalendarEvents(reading, businessId)
    const scanned = await (waitForApple ? scan : within(APPLE_HEAD_START_MS, scan))
    const read = scanned ?? failedRead(APPLE_IS_PENDING)
    const apple = await withSavedAppleEvents(read, reading)
    // Without a generation, as when signed out, nobody owns a cache and nothing can have changed.
    if (generation && !(await cache.current(generation)))
      return { ...NOTHING, error: 'The Google connection changed. Refresh Calendar to try again.' }

    const events = mergeDesktopCalendarEvents([google.events, apple.events], cap)
    // A failed notice doesn't affect the calendar.
    needs.noteCalendarSnapshot({ ok: true, events }).catch(() => {})
    if (google.authoritativeEmpty && !businessId)
      generation = (await cache.removeGoogle({ generation })) ?? generation

    const reads = { google, apple }
    const applePending = !scanned
    const instead = await savedWhenBothFail(reads, reading)
    if (instead) return { ...instead, applePending }
    if (events.length === 0 && !google.connected && !apple.connected && google.errors.length === 0)
      return {
        ...((await recentSnapshot(reads, reading)) ?? (await lastResort(reads, reading, config))),
        applePending,
      }

    if (!businessId && !google.error) {
      // Leaves out saved Apple events: saving them again would keep outdated and deleted ones for ever.
      const fresh = apple === read ? events : events.filter(({ source }) => source !== APPLE_CALENDAR)
      const toSave = normalizeDesktopCalendarEvents(fresh, cap)
      await cache.write(toSave, google.accounts, days, google.legacy, generation, Boolean(apple.error))
    }
    return { ...mergedAnswer(reads, events, reading), applePending }
  }

  async function withSavedAppleEvents(apple: SourceRead, reading: Reading): Promise<SourceRead> {
    const saved = apple.error && apple.events.length === 0 ? await readSaved(reading) : null
    if (!saved?.appleCached) return apple
    return {
      ...apple,
      connected: true,
      events: saved.events.filter(({ source }) => source === APPLE_CALENDAR),
    }
  }

  async function savedWhenBothFail({ google, apple }: Reads, reading: Reading) {
    const saved =
      apple.error && (google.authoritativeEmpty || google.requestFailed) && (await readSaved(reading))
    if (!saved || !(saved.appleCached || (google.requestFailed && saved.googleCached))) return null
    return {
      ...savedAnswer(saved, saved.events, google, apple),
      errors: google.errors,
      partial: google.errors.length > 0,
      error: google.error || apple.error,
    }
  }

  function mergedAnswer(
    { google, apple }: Reads,
    events: CalendarEvent[],
    { log }: Reading,
  ): CalendarSnapshot {
    const sources = sourcesOf(google, apple)
    const ids = sources.filter(source => source.connected).map(({ id }) => id)
    const connected = ids.length > 0
    log({ ok: true, connected, sources: ids, count: events.length })
    return {
      ok: google.ok || apple.connected,
      connected,
      provider: ids.length > 1 ? 'multi-calendar' : (ids[0] ?? 'calendar'),
      sources,
      accounts: google.accounts,
      errors: google.errors,
      partial: google.errors.length > 0,
      events,
      total: google.total + apple.total,
      updatedAt: new Date().toISOString(),
      timezone: systemTimeZone(),
      ...(google.error && { error: google.error }),
    }
  }

  async function recentSnapshot({ google, apple }: Reads, { businessId, days, log }: Reading) {
    if (businessId || google.authoritativeEmpty) return null
    const recent = await readFreshCalendar(cache, days)
    if (!recent.loaded) return null
    const events = normalizeDesktopCalendarEvents(recent.snapshotEvents)
    const error =
      google.error || apple.error || 'Showing your recent calendar while the live sync catches up.'
    log({ ok: true, connected: true, stale: true, count: events.length, error: error.slice(0, 200) })
    return { ...savedAnswer(recent, events, undefined, apple), total: recent.total, error }
  }

  /** A working connection that has failed once must not look disconnected. */
  async function lastResort({ google, apple }: Reads, { businessId, log }: Reading, config: MainConfig) {
    const connected =
      !businessId &&
      !google.authoritativeEmpty &&
      google.code !== 'not_connected' &&
      (await needs.integrationConnectedHint('google_calendar', config)) === true
    const cause = google.error || apple.error || CALENDAR_NOT_CONNECTED
    log({ ok: false, connected, error: cause.slice(0, 200) })
    return {
      ...NOTHING,
      connected,
      provider: 'calendar',
      sources: sourcesOf({ ...google, connected }, apple),
      updatedAt: new Date().toISOString(),
      timezone: systemTimeZone(),
      error: connected ? CALENDAR_UNREACHED : cause,
    }
  }

  /** Never rejects. */
  return async function loadDesktopCalendarSnapshot(
    request: SnapshotRequest = {},
  ): Promise<CalendarSnapshot> {
    const window = windowOf(request)
    const startedAt = Date.now()
    const reading: Reading = {
      ...window,
      cap: desktopCalendarEventCap(window.pastDays + window.days),
      businessId: request.businessId ?? '',
      log: facts =>
        needs.logTelemetry('calendar_snapshot', {
          ...facts,
          pastDays: window.pastDays,
          durationMs: Date.now() - startedAt,
        }),
    }
    const snapshot = request.cacheOnly
      ? instantSnapshot(reading)
      : liveSnapshot(reading, request.waitForApple === true)
    return { ...(await snapshot.catch(error => ({ ...NOTHING, error: messageOf(error) }))), ...window }
  }
}

const windowOf = ({ days, pastDays }: SnapshotRequest): CalendarWindow => ({
  days: Math.min(WIDEST_WINDOW.days, Math.max(1, Number(days) || 14)),
  pastDays: Math.min(WIDEST_WINDOW.pastDays, Math.max(0, Math.trunc(Number(pastDays)) || 0)),
})
