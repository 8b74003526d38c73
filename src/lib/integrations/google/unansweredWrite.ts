import { statusOfError } from '../../backend/apiCallTelemetry'
import { codeOf, messageOf } from '../../base/errors'

/** Signing in again aborts what is under way. */
const BROKE_OFF = /ECONNRESET|ECONNABORTED|EPIPE|socket hang up|timed out after|was aborted/

/**
 * For `.catch`. A request that left and got no answer may have been carried out, so it fails with a sentence that says
 * so: "try again" would have it done twice.
 */
export const ifUnanswered =
  (sentence: string) =>
  (cause: unknown): never => {
    const isUnanswered =
      [502, 504].includes(statusOfError(cause) ?? 0) || BROKE_OFF.test(`${codeOf(cause)} ${messageOf(cause)}`)
    throw isUnanswered ? new Error(sentence, { cause }) : cause
  }
