/** The person's Google calendars, through the backend, which has the access. Works only inside the session guard. */
import type { CalendarEvent, CalendarEventDetail, CalendarEventRespondResult, Result } from '../../../types'
import type { GetConfigPayload } from '../../account/configuration'
import { statusOfError } from '../../backend/apiCallTelemetry'
import type { GoogleApiJson } from '../../backend/apiJson'
import { answerOrRefuse, type Refusal, refuse } from '../../base/answers'
import { codeOf, messageOf } from '../../base/errors'
import {
  type Fields,
  firstText,
  hasText,
  listOf,
  recordOf,
  textOf,
  trimmedTextOf,
} from '../../base/json/fields'
import { isoLocalDateTimeWithOffset } from '../../base/text/timeTexts'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { EVENT_UNCONFIRMED } from '../failureTexts'
import { ifUnanswered } from '../google/unansweredWrite'
import { type CalendarError, normalizeGoogleCalendarCoverage } from './calendarAnswers'
import { type RepeatScope, resolveRecurrenceTarget } from './calendarRecurrence'
import { failedRead, type SourceRead, type SourceState } from './calendarSources'
import {
  type CalendarWindow,
  desktopCalendarEventCap,
  GOOGLE_CALENDAR,
  guestAddress,
  LONGEST_TITLE,
  normalizeDesktopCalendarEvents,
  systemTimeZone,
} from './desktopCalendarShape'
import type { NewEvent } from './newEvent'

const EVENTS = '/api/integrations/google-calendar/events'
const READ_TIMEOUT_MS = 7000
const WRITE_TIMEOUT_MS = 10_000
const MOST_GUESTS = 20
const REPLIES = ['accepted', 'declined', 'tentative']
const CALENDAR_RSVP_STATUSES = [...REPLIES, 'needsAction']
const INVALID_ID = 'A valid event id is required.'

export interface GoogleRead extends SourceRead {
  accounts: string[]
  errors: CalendarError[]
  legacy: boolean
  /** The backend has confirmed that no account is connected. */
  authoritativeEmpty: boolean
  requestFailed: boolean
}

export interface EventRequest {
  id: string
  provider?: string
  accountId?: string
  businessId?: string
}

export interface EventChange extends EventRequest {
  action: 'cancel' | 'reschedule'
  summary?: string
  start?: string
  end?: string
  scope?: RepeatScope
}

export interface GoogleCalendarNeeds {
  getConfigPayloadAsync: GetConfigPayload
  googleApiJson: GoogleApiJson
  logTelemetry: LogTelemetry
}

export type GoogleCalendar = ReturnType<typeof createGoogleCalendar>

export function createGoogleCalendar({
  getConfigPayloadAsync,
  googleApiJson,
  logTelemetry,
}: GoogleCalendarNeeds) {
  /** Throws `otherwise` when nobody is signed in. */
  async function signedIn(businessId: string | undefined, otherwise: string) {
    const { authToken: token, backendUrl } = await getConfigPayloadAsync({ includeCli: false })
    if (!token) throw Object.assign(new Error(otherwise), { code: 'signed_out' })
    return (method: string, path: string, body?: object) => {
      const timeoutMs = method === 'GET' ? READ_TIMEOUT_MS : WRITE_TIMEOUT_MS
      return googleApiJson(backendUrl, EVENTS + path, { method, body, token, businessId, timeoutMs })
    }
  }

  async function logged<Answer extends Result>(
    event: string,
    facts: (answer: Partial<Answer>) => Fields,
    otherwise: string,
    work: () => Promise<Answer>,
  ): Promise<Answer | Refusal> {
    const startedAt = Date.now()
    const answer = await answerOrRefuse(work, otherwise)
    const outcome = answer.ok ? facts(answer) : { ...facts({}), error: answer.error?.slice(0, 200) }
    logTelemetry(event, { ok: answer.ok, ...outcome, durationMs: Date.now() - startedAt })
    return answer
  }

  return {
    async loadGoogleDesktopCalendarEvents(window: CalendarWindow, businessId: string): Promise<GoogleRead> {
      try {
        const send = await signedIn(businessId, 'Sign in to Nuvro before checking Google Calendar.')
        return readOf(await send('GET', `?${queryOf(window)}`), window)
      } catch (error) {
        const message = messageOf(error, 'Google Calendar is not connected.')
        return {
          ...failedRead(message, lastingCode(error, message)),
          accounts: [],
          errors: [],
          legacy: false,
          authoritativeEmpty: false,
          requestFailed: true,
        }
      }
    },

    loadDesktopCalendarEventDetail: (request: EventRequest): Promise<CalendarEventDetail> =>
      answerOrRefuse(async () => {
        const id = googleEventId(request, 'RSVP detail is only available for Google Calendar events.')
        const send = await signedIn(request.businessId, 'Sign in to Nuvro before checking event details.')
        return logged<CalendarEventDetail>(
          'calendar_event_detail',
          ({ attendees }) => ({ attendeeCount: attendees?.length }),
          'Could not load event details.',
          async () => detailOf(id, recordOf(await send('GET', pathOf(id) + accountQuery(request)))),
        )
      }),

    /** Without a `responseStatus`, it declines. */
    respondDesktopCalendarEvent: (
      request: EventRequest & { responseStatus?: string },
    ): Promise<CalendarEventRespondResult> =>
      answerOrRefuse(async () => {
        const id = googleEventId(request, 'RSVP replies are only available for Google Calendar events.')
        const responseStatus = trimmedTextOf(request.responseStatus || 'declined').toLowerCase()
        if (!REPLIES.includes(responseStatus))
          return refuse('responseStatus must be accepted, declined, or tentative.')
        const send = await signedIn(request.businessId, 'Sign in to Nuvro before updating your RSVP.')
        return logged<CalendarEventRespondResult>(
          'calendar_event_respond',
          () => ({ responseStatus }),
          'Could not update your RSVP.',
          async () => {
            const body = { responseStatus, ...accountField(request) }
            const answer = recordOf(await send('PATCH', `${pathOf(id)}/respond`, body))
            const summary = textOf(answer.summary).slice(0, 200)
            return { ok: true, id, responseStatus: textOf(answer.responseStatus) || responseStatus, summary }
          },
        )
      }),

    async changeDesktopCalendarEvent(
      change: EventChange,
    ): Promise<Result<{ unsupported?: boolean; unsupportedScope?: boolean; scope?: RepeatScope }>> {
      const { action, summary, start, end, scope = 'occurrence' } = change
      const id = trimmedTextOf(change.id)
      if (!isEventId(id)) return refuse(INVALID_ID)
      if (action !== 'cancel' && action !== 'reschedule') return refuse('Unknown event action.')
      const target = resolveRecurrenceTarget({ id, action, scope })
      if (!target.ok) return target
      if (!isEventId(target.targetId)) return refuse(INVALID_ID)
      if (
        action === 'reschedule' &&
        !(hasText(summary) && Date.parse(textOf(end)) > Date.parse(textOf(start)))
      )
        return refuse('Choose a valid title, start, and end time.')
      try {
        const send = await signedIn(change.businessId, 'Sign in to change a calendar event.')
        const path = pathOf(target.targetId)
        const timezone = systemTimeZone() || 'UTC'
        if (action === 'cancel') await send('DELETE', path + accountQuery(change))
        else {
          // Lists cut long titles, and moving an event must not shorten its title.
          const isCut = textOf(summary).length >= LONGEST_TITLE
          const whole = isCut && textOf(recordOf(await send('GET', path + accountQuery(change))).summary)
          const fields = { summary: whole || summary, start, end, timezone }
          await send('PUT', path, { ...fields, ...accountField(change) })
        }
        return { ok: true, scope }
      } catch (error) {
        const unsupported = statusOfError(error) === 405
        return { ...refuse(messageOf(error, 'Could not change the event.')), unsupported }
      }
    },

    async createGoogleCalendarEvent(event: NewEvent, businessId: string): Promise<CalendarEvent> {
      const send = await signedIn(businessId, 'Sign in to Nuvro before creating Google Calendar events.')
      const answer = await send('POST', '', event).catch(ifUnanswered(EVENT_UNCONFIRMED))
      return createdEventOf(recordOf(answer), event)
    },
  }
}

function lastingCode(error: unknown, message: string): SourceState['code'] {
  if (codeOf(error) === 'signed_out') return 'signed_out'
  // The backend tells this only in the message.
  return /not connected/i.test(message) ? 'not_connected' : undefined
}

/** An id of dots would lead the request to another route. */
const isEventId = (id: string) => /^[\w@.:-]{1,200}$/.test(id) && !/^\.\.?$/.test(id)

function googleEventId(
  { id: given, provider = GOOGLE_CALENDAR }: EventRequest,
  onlyForGoogle: string,
): string {
  if (provider !== GOOGLE_CALENDAR) throw new Error(onlyForGoogle)
  const id = trimmedTextOf(given)
  if (!isEventId(id)) throw new Error(INVALID_ID)
  return id
}

const pathOf = (id: string) => `/${encodeURIComponent(id)}`

const accountField = ({ accountId }: EventRequest) => (accountId ? { account_id: accountId } : {})

const accountQuery = ({ accountId }: EventRequest) =>
  accountId ? `?account_id=${encodeURIComponent(accountId)}` : ''

function queryOf({ days, pastDays }: CalendarWindow): URLSearchParams {
  const firstDay = new Date()
  firstDay.setDate(firstDay.getDate() - pastDays)
  firstDay.setHours(0, 0, 0, 0)
  return new URLSearchParams({
    days: String(pastDays + days),
    ...(pastDays > 0 && { time_min: isoLocalDateTimeWithOffset(firstDay) }),
  })
}

function readOf(answer: unknown, { days, pastDays }: CalendarWindow): GoogleRead {
  const data = recordOf(answer)
  const rows = listOf([data.events, data.items, answer].find(Array.isArray))
  const coverage = normalizeGoogleCalendarCoverage(answer, rows)
  const missing = coverage.errors.map(({ account_id }) => account_id)
  return {
    ...coverage,
    ok: coverage.connected,
    events: normalizeDesktopCalendarEvents(rows, desktopCalendarEventCap(pastDays + days)),
    total: rows.length,
    authoritativeEmpty:
      Array.isArray(data.accounts) && [coverage.accounts, missing, rows].every(list => list.length === 0),
    requestFailed: false,
    ...(missing.length > 0 && {
      error: `Could not load Calendar for ${missing.join(', ')}. The day may be incomplete.`,
    }),
  }
}

function detailOf(id: string, answer: Fields): CalendarEventDetail {
  const guests = listOf(answer.attendees)
    .map(guest => ({
      email: guestAddress(guest).slice(0, 160),
      responseStatus: CALENDAR_RSVP_STATUSES.find(known => known === recordOf(guest).responseStatus) ?? '',
    }))
    .filter(({ email }) => email)
  const status = textOf(answer.status).slice(0, 60)
  return { ok: true, id, status, attendees: guests.slice(0, MOST_GUESTS), attendeeTotal: guests.length }
}

function createdEventOf(answer: Fields, sent: NewEvent): CalendarEvent {
  const returned = recordOf(answer.verified_event || answer.event || answer.item)
  const row = {
    id: answer.event_id,
    ...sent,
    ...returned,
    htmlLink: firstText(returned, ['htmlLink', 'html_link', 'link']) || answer.htmlLink,
    account_id: answer.account_id || returned.account_id || sent.account_id,
    account_email: answer.account_email || returned.account_email,
  }
  return normalizeDesktopCalendarEvents([row], 1)[0]!
}
