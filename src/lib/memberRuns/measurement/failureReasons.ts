/** A run record never holds an error's own words, which can name paths and accounts: only its kind, and that kind's sentence. */
import { classifyAgentFailure, RATE_LIMIT } from '../failures/failureClasses'

export const REASONS = {
  rate_limit: 'The engine hit a rate limit and had to stop.',
  not_logged_in: 'The engine is not logged in.',
  model_rejected: 'The engine rejected the model it was asked to use.',
  timeout: 'The run took too long and was stopped.',
  permission: 'The run was blocked from reading or writing something it needed.',
  tests_failed: 'The work was done but its tests failed.',
  connection: 'The engine lost its connection partway through.',
  setup: 'The run could not set up its own working copy.',
  wake_failed: 'The check before the run failed, so no engine was started.',
  other: 'The run failed for a reason that could not be sorted into a known kind.',
  needs_user: 'The member stopped and is waiting for a person to answer.',
}

export type ReasonClass = keyof typeof REASONS

export interface Failure {
  engine?: string | null
  /** The engine's error output. Never its reply: "added a timeout" is no timeout. */
  text?: string
  timedOut?: boolean
  reason?: string
}

const TIMEOUT = /\btimed?[ _-]?out\b|exceeded .*(wall|limit)|wall[ _-]?clock/i
/** Codex prints these at a start that goes well. */
const HARMLESS_MODEL_WARNINGS =
  /Unknown model \S+ is used\.\s*This will use fallback model metadata\.|Model metadata for \S+ not found\.\s*Defaulting to fallback metadata.*/gi

/** The first that fits wins. */
const SIGNS: [ReasonClass, RegExp][] = [
  [
    'not_logged_in',
    /not logged in|not authenticated|log ?in required|please (run )?\/?log ?in|unauthori[sz]ed|authentication (failed|required|error)|invalid (api )?key|expired (token|session)/i,
  ],
  [
    'model_rejected',
    /(unknown|invalid) model|model.{0,80}(not supported|not found|does not exist|is not available|unavailable|not allowed)|(not supported|requires).{0,60}\bmodel\b|version [\d.]+ or newer is required/i,
  ],
  [
    'permission',
    /permission denied|\b(EACCES|EPERM)\b|operation not permitted|read-only file system|not permitted to|approval required|could not write/i,
  ],
  [
    'tests_failed',
    /\btests? fail(ed|ing)\b|\d( tests?)? failed|failing tests?|AssertionError|verify(ing)? (failed|did not pass)/i,
  ],
]

export const reasonSentence = (kind: string): string =>
  Object.hasOwn(REASONS, kind) ? REASONS[kind as ReasonClass] : REASONS.other

export function classifyFailureReason(failure: Failure): { reason_class: ReasonClass; reason: string } {
  const kind = kindOf(failure)
  return { reason_class: kind, reason: reasonSentence(kind) }
}

function kindOf({ engine, text = '', timedOut, reason = '' }: Failure): ReasonClass {
  if (timedOut) return 'timeout'
  const body = `${reason}\n${text}`
  const providerFailure = classifyAgentFailure(engine, body)
  // Before the timeout's words, which the message of a rate limit often has.
  if (providerFailure === RATE_LIMIT) return 'rate_limit'
  if (TIMEOUT.test(body)) return 'timeout'
  if (providerFailure) return 'connection'
  const telling = body.replace(HARMLESS_MODEL_WARNINGS, '')
  const [kind] = SIGNS.find(([, sign]) => sign.test(telling)) ?? []
  if (kind) return kind
  if (/wake_failed/i.test(reason)) return 'wake_failed'
  return /worktree_isolation_failed|isolated checkout/i.test(body) ? 'setup' : 'other'
}
