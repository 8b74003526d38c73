/**
 * How much the model reads and writes, and how it samples. This folder holds all wordings and limits of the teammate,
 * and imports only types from outside.
 */

export const MAIL_LIMIT = 40
export const MAIL_SNIPPETS = 12
export const MAIL_FROM_CHARS = 120
export const MAIL_SUBJECT_CHARS = 160
export const MAIL_SNIPPET_CHARS = 160
export const SENDERS_LISTED = 15

export const HISTORY_TURNS = 12
export const HISTORY_CHARS = 8000
export const MEMBER_CONTEXT_CHARS = 12_000

/** At 0, the same question gets the same answer. */
export const ANSWER_TEMPERATURE = 0
export const ANSWER_TOP_P = 0.8
export const ANSWER_MAX_TOKENS = 1024

export const DRAFT_CANDIDATES = 3
export const DRAFT_PLAN_MAX_TOKENS = 24
export const DRAFT_MAX_TOKENS = 160
export const DRAFT_SNIPPET_CHARS = 200

export const INTENT_MAX_TOKENS = 40
export const INTENT_TIMEOUT_MS = 2500
export const INTENT_CONTEXT_CHARS = 200

export const CHECK_MESSAGE_CHARS = 4000
export const CHECK_MAX_TOKENS = 3
export const CHECK_TEMPERATURE = 0
export const CHECK_TIMEOUT_MS = 2500

export const REASON_MAX_TOKENS = 16
/** How long both checks together may take. */
export const REASON_TIMEOUT_MS = 2500
export const REASON_VERIFY_MAX_TOKENS = 2
