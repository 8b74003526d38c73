/**
 * How a finished turn is judged. Whatever an engine said, the log gets one short code from a fixed list, never the
 * engine's own words.
 */

export const TURN_ERROR_CLASSES = [
  'stopped',
  'app_closed',
  'busy',
  'credits',
  'auth',
  'timeout',
  'network',
  'service',
  'step_limit',
  'empty_reply',
  'not_completed',
  'tools',
  'efficiency',
  'engine_exit',
  'engine_error',
  'no_reason',
] as const

export type TurnErrorClass = (typeof TURN_ERROR_CLASSES)[number]

/** What an engine lane reports when its turn is over. Lanes add facts of their own for the log. */
export interface TurnEnd {
  ok?: boolean
  aborted?: boolean
  status?: string
  /** The lane's own judgement; it counts only when it is one of the list. */
  errorClass?: string
  busy?: boolean
  error?: unknown
  stopReason?: string
  exitCode?: number | string | null
  [fact: string]: unknown
}

export const TURN_NO_REASON_LINE = 'That did not go through. Try again.'

export function turnEndFailed(end: TurnEnd = {}): boolean {
  if (end.aborted && end.status === 'app_quit') return false
  return end.ok === false || Boolean(end.aborted) || hasError(end) || exitedBadly(end)
}

/** The turn failed, and neither a status nor a stop reason tells why. */
export const endedWithoutReason = (end: TurnEnd): boolean =>
  turnEndFailed(end) && !end.aborted && !end.status && !end.stopReason

export function turnErrorClass(end: TurnEnd = {}): TurnErrorClass | null {
  if (!turnEndFailed(end)) return null
  const named = TURN_ERROR_CLASSES.find(name => name === end.errorClass)
  if (named) return named
  if (end.aborted) return end.status === 'renderer_destroyed' ? 'app_closed' : 'stopped'
  if (end.busy) return 'busy'
  const row = hasError(end) && CLASS_BY_TEXT.find(([, text]) => text.test(String(end.error)))
  if (row) return row[0]
  if (end.stopReason === 'step_limit') return 'step_limit'
  const judged = CLASS_BY_RECEIPT_STATUS.get(end.status)
  if (judged) return judged
  if (hasError(end)) return 'engine_error'
  return exitedBadly(end) ? 'engine_exit' : 'no_reason'
}

/** The last words under a failed reply of the cloud engine when nothing else on screen says what happened. */
export function nuvro2NoReasonLine(end: {
  ok?: boolean
  classifiedStatus?: string | null
  stepLimit?: boolean
  replaced?: boolean
}): string {
  const explained = end.stepLimit || end.replaced || end.classifiedStatus
  return end.ok === false && !explained ? TURN_NO_REASON_LINE : ''
}

const hasError = ({ error }: TurnEnd) => error !== undefined && error !== null && error !== ''
const exitedBadly = ({ exitCode }: TurnEnd) => (exitCode ?? null) !== null && Number(exitCode) !== 0

/** The first text that matches wins. */
const CLASS_BY_TEXT: readonly (readonly [TurnErrorClass, RegExp])[] = [
  ['credits', /\bcredits?\b|insufficient_credits|daily credit limit/i],
  ['auth', /not_signed_in|\bsign ?in\b|\blog ?in\b|authenticat|unauthori[sz]ed|\b401\b|expired token/i],
  ['timeout', /timed? ?out|took too long|deadline exceeded/i],
  ['empty_reply', /empty_reply|did not send an answer/i],
  ['network', /connection|socket|network|econn|epipe|enotfound|eai_again|getaddrinfo|dropped/i],
  ['service', /service error|gateway|\b50\d\b|server error/i],
]

const CLASS_BY_RECEIPT_STATUS = new Map<string | undefined, TurnErrorClass>([
  ['empty_reply', 'empty_reply'],
  ['empty_backend_error', 'no_reason'],
  ['budget_exhausted', 'step_limit'],
  ['action_not_completed', 'not_completed'],
  ['tool_retry_missing', 'tools'],
  ['tool_runtime_missing', 'tools'],
  ['tool_access_regression', 'tools'],
  ['efficiency_failed', 'efficiency'],
])
