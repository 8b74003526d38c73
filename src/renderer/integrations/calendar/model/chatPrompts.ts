/** Tasks for the calendar's chat, which an agent does better or the backend can't do. */
import { quotedData } from '../../../../lib/base/text/quotedData'
import type { RepeatScope } from '../../../../lib/integrations/calendar/calendarRecurrence'
import { systemTimeZone } from '../../../../lib/integrations/calendar/desktopCalendarShape'
import type { CalendarEvent } from '../../../../types'
import type { SendOptions } from '../../../chat/model/chatState'
import { lines, paragraphs } from '../../../chat/prompts/promptText'
import type { EventForm } from './eventForm'
import { eventDayLabel, eventTimeLabel, titleOf } from './labels'

/** The text shown as the person's, and its send options. */
export type CalendarPrompt = [text: string, options?: Pick<SendOptions, 'modelText' | 'onlyReads'>]

const when = (event: CalendarEvent) => `${eventDayLabel(event)}, ${eventTimeLabel(event)}`

/** Anybody can send an invitation, so its texts never appear among the person's own words. */
const about = (event: CalendarEvent, text: string, more: object = {}): string =>
  paragraphs(
    quotedData('The event that is meant', {
      title: titleOf(event),
      id: event.id,
      account: event.accountId,
      when: when(event),
      location: event.location,
      ...more,
    }),
    text,
  )

const prompt = (event: CalendarEvent, text: string, more?: object): CalendarPrompt => [
  text,
  { modelText: about(event, text, more) },
]

export function prepPrompt(event: CalendarEvent): CalendarPrompt {
  const text = lines(
    `Help me prep for my event on ${when(event)}.`,
    'Pull anything relevant from my notes, recent threads, and email, then give me a tight prep brief: who is likely there, what I need to know going in, and the 3 things I should decide or say.',
  )
  return [text, { modelText: about(event, text), onlyReads: true }]
}

export const bookingPrompt = (form: EventForm, calendarName = 'connected calendar'): CalendarPrompt => [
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
  ),
]

const ONLY_THIS_ONE = 'If it repeats, I mean only this one, not the rest of the series.'

/** Asks the agent for a confirmed change that the backend can't make. */
export const changePrompt = (
  event: CalendarEvent,
  change: { action: string; scope: RepeatScope; businessId: string; start?: string; end?: string },
): CalendarPrompt =>
  prompt(
    event,
    lines(
      `Please ${change.action} my event on ${when(event)} and confirm the result.`,
      change.scope === 'series' ? 'I mean the whole series.' : ONLY_THIS_ONE,
      `Business: ${change.businessId || 'personal'}`,
      `Timezone: ${systemTimeZone()}`,
      change.start && `Requested start: ${change.start}`,
      change.end && `Requested end: ${change.end}`,
      'Verify the account and event ID before changing anything. If either cannot be verified, ask me instead of guessing.',
    ),
    { start: event.start, end: event.end, allDay: event.allDay, calendar: event.source },
  )

/** Asks the agent to find a new time for an event that the backend can't move. */
export const proposalPrompt = (event: CalendarEvent): CalendarPrompt =>
  prompt(
    event,
    `Reschedule my event (currently ${when(event)}) on my connected calendar. Look at my availability, propose a better slot, and move it — then confirm the new time. If the best slot isn't obvious, ask me first. ${ONLY_THIS_ONE}`,
    { start: event.start, end: event.end, allDay: event.allDay, calendar: event.source },
  )

export const headsUpPrompt = (event: CalendarEvent, guests: string[]): CalendarPrompt =>
  prompt(
    event,
    lines(
      'Draft a short cancellation heads-up for the guests of my event.',
      `The event was cancelled; it was scheduled for ${when(event)}.`,
      guests.length === 0 && 'Ask me for guest addresses if needed.',
      'Do not send the message. Let me review the draft first.',
    ),
    { guests },
  )
