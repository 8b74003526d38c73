/** Whether a message is about the person's calendar. */
import { hasCalendarSearchRequest } from './calendarSearch'
import { allOf, anyOf, holds, maybe, near, nearEitherWay, not, phrase } from './patterns'
import { hasSkillCatalogCalendarLookup, hasSkillSelectionRequest } from './skillQuestions'
import {
  CALENDAR_NOUN,
  DAY_OR_WEEK,
  EVENT,
  hasCodeWord,
  hasDate,
  hasDateOrClock,
  hasDateOrTime,
  MONTH,
  NUMERIC_DATE,
  REST_OF_NAME,
  WEEKDAY,
} from './wordClasses'

const MEETINGS = 'meetings?|calls?|appointments?'
const PART_OF_DAY = 'morning|afternoon|evening|tonight'
const WHAT_IS = "what's|what is|what was"

const asksInAnyCase = holds(
  phrase(
    `${WHAT_IS}|how's|how (?:is|was|does|did)`,
    maybe('my'),
    `day|week|${DAY_OR_WEEK}`,
    'like|look|looking',
  ),
  "(?:what's|what is) the week ahead|am i (?:free|busy)",
  phrase(MEETINGS, maybe('this'), PART_OF_DAY),
  phrase('(?:do|did) i have any', MEETINGS),
  phrase('next', 'meeting|call|appointment'),
  phrase('upcoming|next few|next couple(?: of)?|later today|previous|past|last', EVENT),
  phrase(
    'show|list|check|open|pull up',
    maybe('my|the|all|upcoming|next'),
    `schedule|agenda|calendar|${EVENT}`,
  ),
  phrase('agenda', `${DAY_OR_WEEK}|${WEEKDAY}`),
  phrase('what', EVENT, 'do|did', 'i have'),
  phrase('which', EVENT, 'did i have'),
  phrase('access|open|launch|pull up|check|look at', maybe('my|the|google'), 'calendar|gcal'),
  phrase('use', 'my|the|google', 'calendar|gcal'),
  phrase('calendar|gcal', 'app'),
  near(
    'what|show|list|find|search|look up|lookup|check|pull up',
    56,
    'yesterday|(?:last|past|previous) (?:week|month|meetings?|calls?)|(?:past|previous) appointments?',
  ),
  nearEitherWay(
    'schedule|book|create|add|cancel|move|reschedule',
    60,
    'meeting|event|calendar|call|appointment',
  ),
)

const hasCalendarAnchor = holds(
  CALENDAR_NOUN,
  'schedule|agenda|plans?|planned|available|availability|busy|free|conflicts?|slots?',
)

/** A message with "to do" asks about tasks. */
const asksWhatIsOn = allOf(
  not(holds('to do')),
  holds(
    `(?:what|${WHAT_IS}) on|what (?:do|did) i have|(?:do|did) i have anything|my day`,
    phrase('how (?:is|was|does|did)', 'my week'),
    phrase(`what|${WHAT_IS}`, DAY_OR_WEEK, 'look like|looking like'),
    near(
      'anything|something|plans?',
      24,
      `on|for|in|this|next|last|past|previous|today|tomorrow|yesterday|${WEEKDAY}|${MONTH}|${NUMERIC_DATE}`,
    ),
  ),
)

const searchesADay = holds(
  near('find|look for|search', 48, `anything|something|${EVENT}|plans?`),
  'who (?:am|do) i meet(?:ing)?',
)

const asksForFreeTime = holds(
  'available|availability|free|busy|booked|packed|slammed|conflicts?|open|room|space|clear|gaps?',
  'find (?:a )?(?:time|slot)|can (?:i|we) meet',
  phrase('time|slot', 'to', 'meet|talk|chat|call'),
)

/** Letter case tells "book Alice" from "book club". */
const BOOKS_A_PERSON = new RegExp(
  phrase('book|add|cancel|move|reschedule|invite', maybe('my|the'), `[A-Z]${REST_OF_NAME}`),
)

const booksTime = holds(
  phrase(
    'add|book',
    'breakfast|lunch|dinner|coffee|gym|workout|doctor|dentist|appointment|hold|focus time|focus block',
  ),
  near(
    'block|block off|hold',
    36,
    `\\d+(?:\\s*(?:[ap]?m|mins?|minutes?|h|hrs?|hours?))?|${PART_OF_DAY}|noon|midnight`,
  ),
  near(phrase('set up', maybe('a'), 'time|call|meeting'), 40, 'with'),
  near('put', 40, 'on my calendar'),
)

const isVetoed = anyOf(hasCodeWord, hasSkillCatalogCalendarLookup, hasSkillSelectionRequest)

export const hasCalendarIntent = allOf(
  not(isVetoed),
  anyOf(
    asksInAnyCase,
    hasCalendarSearchRequest,
    allOf(hasDateOrTime, hasCalendarAnchor),
    allOf(hasDate, anyOf(asksWhatIsOn, searchesADay)),
    allOf(
      hasDateOrClock,
      anyOf(asksForFreeTime, booksTime, message => BOOKS_A_PERSON.test(message)),
    ),
  ),
)
