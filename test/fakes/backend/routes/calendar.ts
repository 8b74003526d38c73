/** The calendars of a person's Google accounts. The first one begins as the sample; each keeps what is done to it. */
import { randomUUID } from 'node:crypto'
import { parseEventTime } from '../../../../src/lib/integrations/calendar/desktopCalendarShape'
import { refuse } from '../answers'
import { accountFor, accountsOf, type FakeGoogleAccount } from '../connectedAccounts'
import type { Answer, RoutedCall, Routes } from '../routing'
import { type GoogleEvent, sampleCalendar } from '../sampleCalendar'

const EVENTS = '/api/integrations/google-calendar/events'

const calendars = new WeakMap<FakeGoogleAccount, GoogleEvent[]>()

export const routes: Routes = {
  [`GET ${EVENTS}`]: call => {
    const from = Date.parse(call.query.get('time_min') ?? '') || Date.now()
    const until = from + Number(call.query.get('days')) * 86_400_000
    const accounts = accountsOf(call).google.filter(({ products }) => products.has('calendar'))
    const events = accounts.flatMap(account =>
      calendarOf(account)
        .filter(({ start, end }) => timeOf(end) > from && timeOf(start) < until)
        .map(event => listed(event, account)),
    )
    return {
      events,
      count: events.length,
      accounts: accounts.map(({ account_id }) => account_id),
      errors: [],
    }
  },

  [`POST ${EVENTS}`]: inAccount((account, call) => {
    const event = { id: randomUUID().replaceAll('-', ''), ...fieldsOf(call) }
    calendarOf(account).push(event)
    return { event_id: event.id, account_id: account.account_id, verified_event: listed(event, account) }
  }),

  [`GET ${EVENTS}/:id`]: onEvent(listed),

  [`PUT ${EVENTS}/:id`]: onEvent((event, _account, call) => {
    const { summary, start, end } = fieldsOf(call)
    return Object.assign(event, { summary, start, end })
  }),

  [`PATCH ${EVENTS}/:id/respond`]: onEvent((event, account, { body }) => {
    const own = event.attendees?.find(({ email }) => email === account.email)
    if (!own) return refuse(400, 'You are not invited to this event.')
    own.responseStatus = String(body.responseStatus)
    return { responseStatus: own.responseStatus, summary: event.summary }
  }),

  [`DELETE ${EVENTS}/:id`]: inAccount((account, { params }) => {
    const all = calendarOf(account)
    const left = all.filter(({ id }) => id !== params.id && !id.startsWith(`${params.id}_`))
    calendars.set(account, left)
    return left.length < all.length ? { deleted: true } : refuse(404, 'Event not found')
  }),
}

function calendarOf(account: FakeGoogleAccount): GoogleEvent[] {
  const events =
    calendars.get(account) ?? (account.account_id === 'default' ? sampleCalendar(account.email) : [])
  calendars.set(account, events)
  return events
}

function inAccount(answer: (account: FakeGoogleAccount, call: RoutedCall) => Answer) {
  return (call: RoutedCall) => {
    const account = accountFor(
      accountsOf(call),
      'calendar',
      call.query.get('account_id') ?? call.body.account_id,
    )
    return account ? answer(account, call) : refuse(400, 'Google Calendar is not connected.')
  }
}

function onEvent(answer: (event: GoogleEvent, account: FakeGoogleAccount, call: RoutedCall) => Answer) {
  return inAccount((account, call) => {
    const event = calendarOf(account).find(({ id }) => id === call.params.id)
    return event ? answer(event, account, call) : refuse(404, 'Event not found')
  })
}

function listed(event: GoogleEvent, { account_id, email }: FakeGoogleAccount) {
  const htmlLink = `https://calendar.example/event/${event.id}`
  return { ...event, htmlLink, status: 'confirmed', account_id, account_email: email }
}

const timeOf = ({ dateTime, date }: GoogleEvent['start']) => parseEventTime(dateTime ?? date ?? '')

function fieldsOf({ body }: RoutedCall) {
  const { summary = '', start, end, location, description } = body as Record<string, string>
  return { summary, location, description, start: { dateTime: start }, end: { dateTime: end } }
}
