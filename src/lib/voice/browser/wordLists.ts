/**
 * The words that keep an action away from a text or an element. Page code may import them too: each export is written
 * into every page script, so nothing but patterns belongs here.
 */
const SECRETS = String.raw`password|passcode|secret|token|api[\s-]*key|credit[\s-]+card|ssn|social\s+security`
const PAYMENTS = 'pay|buy|purchase|check-?out|charge|authorize'
const COMMITMENTS = String.raw`${PAYMENTS}|submit|send|share|upload|erase|trash|order|confirm|approve|log[\s-]*in|sign[\s-]*in|subscribe`
const REMOVALS = 'delete|remove'
const ACCESS_KEY = String.raw`\b(?:sk|pk|rk|xox[abprs])-[\w-]{12,}`

const wholeWords = (...lists: string[]) => new RegExp(String.raw`\b(?:${lists.join('|')})\b`, 'i')

export const SENSITIVE_WORD = wholeWords(SECRETS)
export const SENSITIVE_OR_PAYMENT_WORD = wholeWords(SECRETS, PAYMENTS)

/** A sensitive word, or one that looks like an outside service's access key. */
export const SENSITIVE_TEXT = new RegExp(`${SENSITIVE_WORD.source}|${ACCESS_KEY}`, 'i')

export const CONTROL_LIST = wholeWords(COMMITMENTS, REMOVALS)
export const FIELD_LIST = wholeWords(COMMITMENTS, REMOVALS, SECRETS)

/** Without "delete" itself: a person who edits text may name a field "Delete". */
export const EDITING_LIST = wholeWords(COMMITMENTS, String.raw`(?:${REMOVALS})\s+account`, SECRETS)
