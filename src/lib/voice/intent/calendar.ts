/** Finding an event in the calendar, and adding a reminder. */
import { stripEndMarks } from './grammar/cleanUp'
import { type Heard, parser } from './grammar/parser'
import { capturesOf, mentions, removeMentions, squeeze } from './grammar/phrase'
import { chatWork, harmful } from './grammar/refusals'
import { dayOf, dueMomentOf } from './spokenDates'

const subject = '(event|meeting|calendar|appointment) (at|with|for|about) <rest> $'
const endOfSubject = / (?:on|this|next|today|tomorrow|who|what|when|where)\b|[?.!]/i

/** A reminder may be about anything, so it comes before the parsers that would act on its words now. */
export const reminderParser = parser('create_reminder', {
  says: ['ASK (remind me {not what|how|why|who|where}|(set|create|add) [a] reminder)'],
  fields: {
    title: titleOf,
    dueAtIso: ({ sentence, now }) => dueMomentOf(sentence, now)?.toISOString(),
    openAfterCreate: ({ sentence }) => mentions(sentence, 'and open reminders') || undefined,
  },
})

export const calendarSearchParser = parser('calendar_search', {
  needs: [
    'ASK (what|when|where|who|(is|are) there|do i have|i (think|have)|check|search|look (up|for)|find)',
    'calendar|meetings?|events?|appointments?',
  ],
  refuses: [
    ...chatWork,
    ...harmful,
    'create|cancel|reschedule|event (handlers?|listeners?|loop)|(click|key|change) events?|the (web|internet)',
    'notes|component|module|form|code',
  ],
  fields: {
    query: queryOf,
    days: ({ sentence }) => daysOf(sentence),
    targetDateIso: ({ sentence, now }) => dayOf(sentence, now)?.toISOString(),
    wantsSpeakers: ({ sentence }) => mentions(sentence, 'speaking|speaks|speakers?|presenting') || undefined,
  },
})

function titleOf({ sentence }: Heard): string {
  const request = sentence.replace(/\band open reminders\b.*/i, '')
  const title =
    /\bto (.*)/i.exec(request)?.[1] ??
    removeMentions(
      request,
      '(set|create|add) [a] reminder',
      'remind me',
      '(today|tonight|tomorrow|this|next) {not $.} [WEEKDAY]',
      'at CLOCK',
    )
  return squeeze(stripEndMarks(title.trim())) || 'Reminder'
}

function queryOf({ sentence }: Heard): string {
  const query =
    capturesOf(sentence, subject)?.rest?.split(endOfSubject, 1)[0] ??
    removeMentions(
      sentence,
      'can you|could you|please|hey',
      'check|search|look (up|for)|find|calendar|events?|meetings?|appointments?|details|who|speaking|speakers?|listed|(next|this) (week|month)',
      // The day is looked for by itself, and no event is called "when".
      'NAMING|WHATS|what|when|where|any|there|do|next|[day after] tomorrow|today|tonight|WEEKDAY',
      'on|at|in|for|about|my|the|an?|is|are|have|i|think',
    )
  return squeeze(stripEndMarks(query)).slice(0, 80)
}

function daysOf(sentence: string): number | undefined {
  if (mentions(sentence, 'this week')) return 7
  if (mentions(sentence, 'next week')) return 14
  return mentions(sentence, 'next month') ? 60 : undefined
}
