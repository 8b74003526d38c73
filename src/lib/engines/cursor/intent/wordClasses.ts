/** The kinds of words that several rules share. */
import { holds } from './patterns'

export const WEEKDAY = 'monday|tuesday|wednesday|thursday|friday|saturday|sunday'
export const MONTH =
  'january|february|march|april|may|june|july|august|september|october|november|december|' +
  'jan|feb|mar|apr|jun|jul|aug|sep|sept|oct|nov|dec'
export const NUMERIC_DATE = '\\d{4}-\\d{2}-\\d{2}|\\d{1,2}/\\d{1,2}(?:/\\d{2,4})?'
export const DAY_OR_WEEK = 'today|tomorrow|yesterday|this week|next week|last week'

const DATE = `today|tomorrow|yesterday|(?:this|next|last|past|previous) (?:week|month)|month ahead|${WEEKDAY}|${MONTH}|${NUMERIC_DATE}`
const TIME = '\\d{1,2}(?::\\d{2})?\\s?[ap]m|noon|midnight|morning|afternoon|evening|tonight|after lunch'

export const hasDate = holds(DATE)
export const hasDateOrTime = holds(DATE, TIME)
export const hasDateOrClock = holds(DATE, TIME, 'at\\s+\\d{1,2}')

export const EVENT = 'meetings?|events?|calls?|appointments?'
export const CALENDAR_NOUN = `calendar|gcal|${EVENT}`
export const CALENDAR_WORD = 'calendar|gcal|google calendar'
export const SEARCH_VERB = 'search|find|look up|lookup|look for'

/** What follows the first letter of a name or an address. The bound keeps a pasted blob from taking seconds. */
export const REST_OF_NAME = '[\\w@.-]{2,253}'
export const NAME = `[a-z]${REST_OF_NAME}`

/** The entry of the main process, the bridge's script and the window's root. */
export const OWN_FILES = 'main\\.tsx?|preload\\.ts'

/** Such words show that a message is about a program, whatever else it says. */
export const hasCodeWord = holds(
  OWN_FILES,
  'src|typescript|javascript|tsx?|jsx?|react|renderer|desktop shell|(?:api|function) calls?|call stack',
  'event handlers?|(?:dom|react|test) events?|telemetry|component|parser|layout|bug|debug|fix|logs?',
)
