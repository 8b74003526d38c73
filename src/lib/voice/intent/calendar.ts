/** Finding an event in the calendar, and adding a reminder. */
import { collapseSpaces, lineStart } from '../../base/text/plainText'
import { dayOf, dueMomentOf } from './dates/spokenDates'
import { stripEndMarks } from './grammar/cleanUp'
import { NUMBER } from './grammar/numbers'
import { type Heard, type Parser, parser, reserve } from './grammar/parser'
import { capturesOf, mentions, removeMentions } from './grammar/phrase'
import { chatWork, harmful, partsOfProducts } from './grammar/refusals'

const subject = '(event|meeting|calendar|appointment) (at|with|for|about) <rest> $'
/** A punctuation mark ends the subject, but not that of "Dr. Lee". */
const endOfSubject =
  / (?:on|this|next|today|tomorrow|who|what|when|where)\b|[?!]|(?<!\b(?:dr|mr|mrs|ms|prof|st))\./i

const asksForReminder =
  'remind me {not again|what|which|whether|if|how|why|who|where|an? {not AMOUNT}}|(set|create|add) [a] reminder'
const afterReminder =
  'to|for|at|on|in|about|that|and|by|called|saying|please|tomorrow|today|tonight|next|this|WEEKDAY|N'
/** "To" begins the subject of a reminder, but not in "at quarter to five". */
const matter = new RegExp(`\\bto (?!(?<=\\b(?:quarter|minutes|${NUMBER}) to )${NUMBER})(.*)`, 'i')

/** A reminder may be about anything, so its sentence is kept from the parsers that would act on its words now. */
export const reminderParser: Parser = (sentence, now) => parseReminder(withMomentBehind(sentence, now), now)

/** Moves the time behind "remind me" in "tomorrow at 5 remind me to call mom". */
function withMomentBehind(sentence: string, now: Date): string {
  const [, when, matter] =
    /^(.+?),? (?:(?:can|could|would) you )?(?:please )?remind me (to .+)$/i.exec(sentence) ?? []
  return when && dueMomentOf(when, '', now) ? `remind me ${when} ${matter}` : sentence
}

const parseReminder = reserve(
  'remind me|(set|create|add) [a] reminder',
  parser('create_reminder', {
    isFree: true,
    needs: [`^(${asksForReminder})`],
    // "Add a reminder email" is work on a product.
    refuses: [
      `^(set|create|add) [a] reminder {not ${afterReminder}} WORD`,
      // Two wishes in one sentence.
      '(and|then) (remind me|[on|next|this] (today|tonight|tomorrow|WEEKDAY) [at CLOCK] to)',
      // The sentence is unfinished.
      '(to|about|that) $.|^remind me DONE',
    ],
    fields: {
      title: titleOf,
      dueAtIso: dueAtIsoOf,
      openAfterCreate: ({ sentence }) => mentions(sentence, 'and open reminders') || undefined,
    },
  }),
)

export const calendarSearchParser = parser('calendar_search', {
  isFree: true,
  needs: [
    // Other questions don't ask for an event: "what do I wear to the event".
    "^(WHATS (on|in|my|the) [next]|what (time is|do i have|are my|meetings?|events?|appointments?)|when|where (is|are)|where's|who|(is|are) there|do i have|i think|check|search|look (up|for)|find)",
    'calendar|meetings?|events?|appointments?',
  ],
  refuses: [
    ...chatWork,
    ...harmful,
    'did|was|were|had|went|led|wrote|said|last|find an?|create|cancel|reschedule|event (handlers?|listeners?|loop)|(click|key|change) events?|the (web|internet)',
    `notes|rooms?|near|emits?|emitted|fires?|fix|stored|logs?|overlaps?|difference|google|${partsOfProducts}`,
    "[good] time for|that (i|we) can|(networking|search [for]) events?|^(where is|where's) [the|my] calendar DONE",
  ],
  fields: {
    query: queryOf,
    days: ({ sentence }) => daysOf(sentence),
    targetDateIso: heard => {
      const said = dayIn(heard)
      return said ? said.day?.toISOString() : null
    },
    wantsSpeakers: ({ sentence }) => mentions(sentence, 'speaking|speaks|speakers?|presenting') || undefined,
  },
})

const withoutOpening = (sentence: string) => sentence.replace(/\band open reminders\b.*/i, '')

/** The subject, and the words before it, which can only say when. */
function partsOf(sentence: string): { when: string; about?: string; request: string } {
  const request = removeMentions(withoutOpening(sentence), `^(${asksForReminder})`)
  const found = /^(?:that|about|of) (.+)/i.exec(request) ?? matter.exec(request)
  return { when: request.slice(0, found?.index ?? 0), about: found?.[1], request }
}

function dueAtIsoOf({ sentence, now }: Heard): string | null | undefined {
  const { when, about, request } = partsOf(sentence)
  const due = dueMomentOf(when, about ?? request, now)
  // "Remind me of her name" asks for it now.
  if (!due && mentions(sentence, 'remind me of')) return null
  return due === null ? null : due?.toISOString()
}

function titleOf({ sentence }: Heard): string {
  const title =
    partsOf(sentence).about ??
    removeMentions(
      withoutOpening(sentence),
      '(set|create|add) [a] reminder',
      'remind me',
      '(today|tonight|tomorrow|this|next) {not $.} [WEEKDAY]',
      'at CLOCK',
    )
  return collapseSpaces(stripEndMarks(title.replace(/^[ ,:;-]+/, '').trim())) || 'Reminder'
}

const period = '(this|next) (week|month)'

const dayIn = ({ sentence, now }: Heard) => dayOf(removeMentions(sentence, period), now)

/** Declines a coming week or month, as the search begins today. */
function queryOf(heard: Heard): string | null {
  const rest = dayIn(heard)?.rest ?? heard.sentence
  const query =
    capturesOf(rest, subject)?.rest?.split(endOfSubject, 1)[0] ??
    removeMentions(
      rest,
      'can you|could you|please|hey',
      'check|search|look (up|for)|find|calendar|events?|meetings?|appointments?|details|who|speaking|speakers?|listed',
      // The day is searched for separately, and no event is called "when".
      "NAMING|WHATS|who's|when's|where's|what time|what|when|where|any|there|do|next|first|[day after] tomorrow|today|tonight|WEEKDAY",
      'on|at|in|for|about|my|the|an?|is|are|have|i|think',
    )
  const wanted = lineStart(stripEndMarks(query), 80)
  return wanted || !mentions(heard.sentence, 'next (week|month)') ? wanted : null
}

function daysOf(sentence: string): number | undefined {
  if (mentions(sentence, 'this week')) return 7
  if (mentions(sentence, 'next week')) return 14
  return mentions(sentence, 'next month') ? 60 : undefined
}
