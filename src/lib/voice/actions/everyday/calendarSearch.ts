/** Finds an event in the person's Google Calendar, and tells it in one sentence. */
import type { MainConfig } from '../../../account/configuration'
import type { GoogleApiJson } from '../../../backend/apiJson'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { clampInteger } from '../../../base/text/clampInteger'
import { normalizeGoogleCalendarCoverage } from '../../../integrations/calendar/calendarAnswers'
import { type Done, fail } from '../outcome'
import { asText, cleanText } from '../words'

export interface CalendarSearchNeeds {
  getConfigPayloadAsync(options: { includeCli: false }): Promise<Pick<MainConfig, 'backendUrl' | 'authToken'>>
  googleApiJson: GoogleApiJson
}

const SPEAKERS = /\b(?:guest\s+speakers?|speakers?|featuring|with)\s*[:-]\s*([^.;\n]+)/i

export async function searchVoiceCalendar(
  needs: CalendarSearchNeeds,
  payload: Fields,
  businessId: string,
): Promise<Done> {
  const { backendUrl, authToken: token } = await needs.getConfigPayloadAsync({ includeCli: false })
  if (!token) fail('Sign in to Nuvro before checking Calendar.')
  const path = `/api/integrations/google-calendar/events?days=${clampInteger(payload.days, 1, 60, 30)}`
  const answer = await needs.googleApiJson(backendUrl, path, { token, businessId, timeoutMs: 8000 })
  const events = listOf(Array.isArray(answer) ? answer : recordOf(answer).events)

  const { accounts, errors, connected } = normalizeGoogleCalendarCoverage(answer, events)
  const failing = errors.map(error => error.account_id).join(', ')
  const query = asText(payload.query).trim()
  const matches = connected ? findVoiceCalendarMatches(events, query, asText(payload.targetDateIso)) : []
  const observed = { totalEvents: events.length, matches, accounts, errors }
  if (!connected)
    fail(failing ? `Could not check Calendar for ${failing}.` : 'Google Calendar is not connected.', {
      observed,
    })

  const describe = payload.wantsSpeakers ? voiceCalendarSpeakerLine : eventLine
  const sentence = matches[0]
    ? describe(matches[0])
    : `I did not find a matching calendar event for ${query || 'that'}.`
  return { message: failing ? `${sentence} Calendar is incomplete for ${failing}.` : sentence, observed }
}

function findVoiceCalendarMatches(events: unknown[], query: string, targetDate: string): CompactEvent[] {
  const words = query.toLowerCase().split(/\s+/)
  const day = localDayOf(targetDate)
  return events
    .map(recordOf)
    .filter(event => !targetDate || localDayOf(timeOf(event, 'start')) === day)
    .filter(event => {
      const text = searchTextOf(event)
      return words.every(word => text.includes(word))
    })
    .slice(0, 3)
    .map(compactEvent)
}

type CompactEvent = ReturnType<typeof compactEvent>

const compactEvent = (event: Fields) => ({
  id: asText(event.id || event.event_id),
  start: timeOf(event, 'start'),
  end: timeOf(event, 'end'),
  summary: firstText(event, ['summary', 'title']) || '(no title)',
  location: textOf(event.location),
  description: stripHtmlText(textOf(event.description)).slice(0, 600),
  attendees: listOf(event.attendees)
    .flatMap(attendee => namesOf(attendee).slice(0, 1))
    .slice(0, 8),
  htmlLink: firstText(event, ['htmlLink', 'link']),
})

const eventLine = ({ summary, start }: CompactEvent) => `I found ${summary}${start && ` at ${start}`}.`

function voiceCalendarSpeakerLine({ description, summary, location, attendees }: CompactEvent): string {
  const [phrase = '', names] =
    SPEAKERS.exec(stripHtmlText([description, summary, location, ...attendees].join(' '))) ?? []
  if (names)
    return `${names.trim()} are listed ${/guest\s+speaker/i.test(phrase) ? 'as guest speakers' : 'on the event'}.`
  if (attendees.length > 0) return `${attendees.slice(0, 4).join(' and ')} are listed on the event.`
  return `I found ${summary}, but the event details do not list speakers.`
}

const searchTextOf = ({ summary, title, location, description, attendees }: Fields) =>
  [summary, title, location, description, ...listOf(attendees).flatMap(namesOf)]
    .map(textOf)
    .join(' ')
    .toLowerCase()

function namesOf(attendee: unknown): string[] {
  const { displayName, email } = recordOf(attendee)
  return [attendee, displayName, email].map(textOf).filter(Boolean)
}

function timeOf(event: Fields, edge: 'start' | 'end'): string {
  const time = event[edge] || event[`${edge}_time`] || event[`${edge}Time`]
  return textOf(time) || firstText(recordOf(time), ['dateTime', 'date', 'value'])
}

/** Midnight of that day, or NaN, which equals no day, for an unreadable time. A bare date is a local day. */
const localDayOf = (time: string): number =>
  new Date(/^\d{4}-\d\d-\d\d$/.test(time) ? `${time}T00:00` : time).setHours(0, 0, 0, 0)

const stripHtmlText = (html: string): string => cleanText(html.replace(/<[^<>]*>/g, ' '))
