/** What the person has connected, and what lies ahead in their calendar. Nothing here fails. */
import { createSharedResultCache } from '../../../backend/sharedResultCache'
import { createSingleFlights } from '../../../base/async/singleFlight'
import { messageOf } from '../../../base/errors'
import { listOf, recordOf } from '../../../base/json/fields'
import {
  type BriefEvent,
  type CalendarError,
  normalizeCursorCalendarEvents,
  normalizeGoogleCalendarCoverage,
} from '../../../integrations/calendar/calendarAnswers'
import { createNuvroInfoCommand } from '../../localTools/nuvroInfo'
import type { CursorNeeds } from '../cursor'
import type { ToolIntent } from '../intent/toolIntent'
import { extractConnectedNuvroIntegrations, showsConnectedCalendar } from './cliOutput'

export const CALENDAR_EVENTS_ROUTE = '/api/integrations/google-calendar/events'

const CURSOR_INTEGRATION_STATUS_TTL_MS = 15_000
const CALENDAR_TIMEOUT_MS = 5000

/** The next seven days. */
export interface CalendarSnapshot {
  /** The first few. */
  events: BriefEvent[]
  total: number
  errors: CalendarError[]
  /** Without it, no events doesn't mean a free week. */
  loaded: boolean
}

export const NO_CALENDAR: CalendarSnapshot = { events: [], total: 0, errors: [], loaded: false }

/** For whom something is loaded. What is kept is kept by session, so that no account sees another's. */
export interface Scope {
  folder: string
  businessId: string
  session: string
}

export function createConnections({
  account,
  backend,
  logTelemetry,
  neighbours,
  nuvroCli,
  now,
}: CursorNeeds) {
  const { readFreshCursorCalendarCache } = neighbours.google
  const runNuvroInfoCommand = createNuvroInfoCommand(nuvroCli)
  const probes = createSharedResultCache<string>({ ttlMs: CURSOR_INTEGRATION_STATUS_TTL_MS, now })
  const shareSnapshot = createSingleFlights<CalendarSnapshot>()

  const probe = ({ folder, session }: Scope, args: string[], timeoutMs?: number) =>
    probes.get(JSON.stringify([folder, session, args]), () => runNuvroInfoCommand(folder, args, timeoutMs))

  const inferCursorCalendarConnected = async (scope: Scope) =>
    showsConnectedCalendar(await probe(scope, ['calendar', 'today'], CALENDAR_TIMEOUT_MS)) ||
    (await readFreshCursorCalendarCache()).loaded

  async function fetchSnapshot(businessId: string): Promise<CalendarSnapshot> {
    try {
      const { backendUrl, authToken: token } = await account.getConfigPayloadAsync({ includeCli: false })
      if (!token) return NO_CALENDAR
      const options = { token, businessId, timeoutMs: CALENDAR_TIMEOUT_MS }
      const answer = await backend.googleApiJson(backendUrl, `${CALENDAR_EVENTS_ROUTE}?days=7`, options)
      const events = listOf(recordOf(answer).events)
      const { errors } = normalizeGoogleCalendarCoverage(answer, events)
      return { events: normalizeCursorCalendarEvents(events), total: events.length, errors, loaded: true }
    } catch (error) {
      logTelemetry('cursor_calendar_snapshot_failed', { error: messageOf(error) })
      // The cache holds the person's own calendar, which is not a business's.
      return businessId ? NO_CALENDAR : { ...(await readFreshCursorCalendarCache()), errors: [] }
    }
  }

  return {
    async inferCursorConnectedIntegrations(scope: Scope, intent: ToolIntent): Promise<string[]> {
      const names = intent.integrations
        ? extractConnectedNuvroIntegrations(await probe(scope, ['integrations']))
        : []
      const isUnlisted = intent.calendar && !names.includes('calendar')
      return isUnlisted && (await inferCursorCalendarConnected(scope)) ? [...names, 'calendar'] : names
    },

    loadCursorCalendarSnapshot: (scope: Scope) =>
      shareSnapshot(JSON.stringify(scope), () => fetchSnapshot(scope.businessId)),
  }
}
