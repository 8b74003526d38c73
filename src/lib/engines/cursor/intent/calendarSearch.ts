/** Whether a message looks for particular entries of the calendar. */
import { allOf, anyOf, holds, maybe, near, nearEitherWay, phrase, wordList } from './patterns'
import { CALENDAR_NOUN, EVENT, hasDateOrClock, NAME, SEARCH_VERB } from './wordClasses'

/** Never a name to search for. */
const CALENDAR_ENTITY_BLOCKLIST = new Set(
  wordList(`
    api apis app apps bug bugs button buttons code component components copy ipc model page pages prompt route router
    routes routing screen screens sdk search skill skills style styles styling test tests tool tools ui view views
    month next this today tomorrow week monday tuesday wednesday thursday friday saturday
    january jan february feb march mar april apr may june jun july jul august aug september sep october oct november nov
    december dec`),
)

const EVERYDAY_EVENT =
  "breakfast|lunch|dinner|coffee|gym|workout|doctor(?:'s)?(?: appointment)?|dentist(?: appointment)?|appointment|" +
  'focus time|focus block|hold'
const ABOUT = 'with|about|for'
const MY = maybe('my|the')

const CALENDAR = phrase(MY, 'calendar|gcal')
const ENTITY = '([a-z][\\w@.-]*(?:\\s+[a-z][\\w@.-]*){0,4})'
const ENTITY_LOOKUPS = [
  phrase('gcal', maybe(ABOUT), ENTITY),
  phrase('calendar', maybe(ABOUT), ENTITY),
  phrase('on', CALENDAR, maybe(ABOUT), ENTITY),
  phrase('anything|something|items?|entries|results?', 'on|in', CALENDAR, maybe(ABOUT), ENTITY),
  phrase('anything|something', ABOUT, ENTITY, 'on|in', CALENDAR),
].map(source => new RegExp(source, 'i'))

const hasContactLookup = holds(
  near(EVENT, 40, near(ABOUT, 40, NAME)),
  // Looks back from the event: nearly every word could begin a name.
  `(?=${EVENT})(?<=${phrase(NAME)}[^]{0,28})(?:${EVENT})`,
  phrase(EVENT, maybe(ABOUT), NAME),
)

const hasDatedPersonalEventLookup = allOf(
  hasDateOrClock,
  holds(phrase('do i have', maybe('any'), maybe('an?|the|my'), EVERYDAY_EVENT)),
)

const hasDatedEverydayEventInfoLookup = allOf(
  hasDateOrClock,
  holds(
    phrase('where is|where are|what location is', MY, EVERYDAY_EVENT),
    phrase(EVERYDAY_EVENT, 'location'),
    phrase('who is|who are', MY, EVERYDAY_EVENT, 'with'),
    phrase('who am i', 'having|doing', MY, EVERYDAY_EVENT, 'with'),
    'where do i need to be|where am i supposed to be|do i have to be anywhere',
  ),
)

export const hasCalendarSearchRequest = anyOf(
  holds(
    nearEitherWay(SEARCH_VERB, 60, CALENDAR_NOUN),
    'calendar (?:items?|entries|results?)',
    phrase(
      'show|list',
      maybe("my|the|all|upcoming|next|previous|past|last|(?:today|yesterday|this week|last week)'?s"),
      CALENDAR_NOUN,
    ),
  ),
  hasContactLookup,
  hasCompactCalendarEntityLookup,
  hasDatedPersonalEventLookup,
  hasDatedEverydayEventInfoLookup,
)

/** "calendar for Sam". Each pattern is judged on its first match. */
function hasCompactCalendarEntityLookup(message: string): boolean {
  return ENTITY_LOOKUPS.some(pattern => looksLikeCalendarSearchEntity(pattern.exec(message)?.[1] ?? ''))
}

function looksLikeCalendarSearchEntity(entity: string): boolean {
  const words = wordList(entity.toLowerCase())
  return words.some(word => word.length >= 3) && !words.some(word => CALENDAR_ENTITY_BLOCKLIST.has(word))
}
