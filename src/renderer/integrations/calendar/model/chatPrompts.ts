/** What the calendar asks its chat to do, where an agent does it better or the backend can't. */
import { systemTimeZone } from '../../../../lib/integrations/calendar/desktopCalendarShape'
import type { CalendarEvent } from '../../../../types'
import { lines } from '../../../chat/prompts/promptText'
import type { EventForm } from './eventForm'
import { eventDayLabel, eventTimeLabel, titleOf } from './labels'

const when = (event: CalendarEvent) => `${eventDayLabel(event)}, ${eventTimeLabel(event)}`
const named = ({ summary }: CalendarEvent) => `"${summary || 'this event'}"`

export const eventPrompts = {
  prep: (event: CalendarEvent) =>
    lines(
      `Help me prep for ${named(event)}.`,
      `When: ${when(event)}.`,
      event.location && `Where: ${event.location}.`,
      'Pull anything relevant from my notes, recent threads, and email, then give me a tight prep brief: who is likely there, what I need to know going in, and the 3 things I should decide or say.',
    ),
  reschedule: (event: CalendarEvent) =>
    `Reschedule ${named(event)} (currently ${when(event)}) on my connected calendar. Look at my availability, propose a better slot, and move it — then confirm the new time. If the best slot isn't obvious, ask me first.`,
  cancel: (event: CalendarEvent) =>
    `Cancel ${named(event)} (${when(event)}) on my connected calendar: remove the event and confirm it's gone. If it has other attendees, draft a short heads-up note before deleting.`,
}

export const bookingPrompt = (form: EventForm, calendarName = 'connected calendar'): string =>
  lines(
    'Please book this on my connected calendar.',
    `Title: ${form.summary.trim()}`,
    `Start: ${form.start}`,
    `End: ${form.end}`,
    `Preferred calendar: ${calendarName}`,
    form.location.trim() && `Location: ${form.location.trim()}`,
    form.description.trim() && `Notes: ${form.description.trim()}`,
    `Timezone: ${systemTimeZone() || 'local'}`,
    'If any detail looks wrong, ask one short question before creating it. After booking, read the calendar back and confirm the exact event.',
  )

export const changePrompt = (
  event: CalendarEvent,
  change: { action: string; businessId: string; start?: string; end?: string },
): string =>
  lines(
    `Please ${change.action} the selected calendar event and confirm the result.`,
    `Title: ${titleOf(event)}`,
    `Event ID: ${event.id}`,
    `Google account: ${event.accountId || 'not specified'}`,
    `Business: ${change.businessId || 'personal'}`,
    `Original start: ${event.start}`,
    `Original end: ${event.end}`,
    `Timezone: ${systemTimeZone()}`,
    change.start && `Requested start: ${change.start}`,
    change.end && `Requested end: ${change.end}`,
    'Verify the account and event ID before changing anything. If either cannot be verified, ask me instead of guessing.',
  )

export const headsUpPrompt = (event: CalendarEvent, guests: string[]): string =>
  lines(
    `Draft a short cancellation heads-up for the guests of ${named(event)}.`,
    `The event was cancelled; it was scheduled for ${when(event)}.`,
    event.accountId && `Google account: ${event.accountId}.`,
    guests.length > 0 ? `Guests: ${guests.join(', ')}.` : 'Ask me for guest addresses if needed.',
    'Do not send the message. Let me review the draft first.',
  )
