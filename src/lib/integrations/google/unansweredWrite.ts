import { statusOfError } from '../../backend/apiCallTelemetry'
import { codeOf, messageOf } from '../../base/errors'

/** A new sign-in aborts running requests. */
const BROKE_OFF = /ECONNRESET|ECONNABORTED|EPIPE|socket hang up|timed out after|was aborted/

/**
 * For `.catch`. A request without an answer may have been carried out, so the error says so: after "try again" it could
 * happen twice.
 */
export const ifUnanswered =
  (sentence: string) =>
  (cause: unknown): never => {
    const isUnanswered =
      [502, 504].includes(statusOfError(cause) ?? 0) || BROKE_OFF.test(`${codeOf(cause)} ${messageOf(cause)}`)
    throw isUnanswered ? new Error(sentence, { cause }) : cause
  }
