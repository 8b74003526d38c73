/** Which apps a run may build in a checkout: three kinds of collections, and nothing that needs code. */
import type { LocalAppSchema } from '../../../types'

export const LOCAL_APP_BOUNDARY =
  'Local app builds currently support reading lists, notes and idea collections with local add, edit and archive/restore controls, plus read/unread for reading lists. Calculators, timers, APIs, automation and other app functionality are not supported. No build has started.'

type Purpose = Exclude<LocalAppSchema['purpose'], 'collection'>

/** The first match decides. */
const PURPOSES: readonly [RegExp, Purpose | null][] = [
  [/\b(calculat|automati|integrat|execut)/i, null],
  [/\b(timer|alarm|reminder|notification|account|payment|script|component|function|widget)s?\b/i, null],
  [
    /\b(countdown|stopwatch|pomodoro|api|sync|cloud|login|code|react|python|typescript|javascript|android|ios)\b/i,
    null,
  ],
  [/\b(reading[ -]list|books?\s+(to\s+read|list)|track(ing)?\s+(my\s+)?reading)\b/i, 'reading-list'],
  [/\b(notes?|notebook)\b/i, 'notes'],
  [/\bideas?\b/i, 'ideas'],
]

export const localAppPurpose = (request: string): Purpose | null =>
  PURPOSES.find(([words]) => words.test(request))?.[1] ?? null
