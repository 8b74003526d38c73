/** Why a listing has failed, whether a retry is worth it, and the message for the person. */
import { setTimeout as pause } from 'node:timers/promises'
import { statusOfError } from '../../backend/apiCallTelemetry'
import { codeOf, messageOf } from '../../base/errors'
import { lengthOfTime } from '../../base/text/timeTexts'

const DEFAULT_BACKOFF_MS = 250

/** The first match counts. Searches the error's code and message. */
const ERROR_CLASSES = [
  ['offline', /getaddrinfo|enotfound|eai_again|enetunreach|ehostunreach|eaddrnotavail|enetdown/, []],
  [
    'reset',
    /econnreset|socket hang up|connection reset|other side closed|socket closed|epipe|econnaborted/,
    [],
  ],
  ['timeout', /timed out after \d+ms|etimedout/, []],
  ['upstream_5xx', /\bhttp 50[234]\b|bad gateway|service unavailable|gateway timeout/, [502, 503, 504]],
  ['auth', /no_auth_token|unauthorized|sign in/, [401]],
  ['disconnected', /not connected/, []],
] as const

export type InboxErrorClass = (typeof ERROR_CLASSES)[number][0] | 'other'

export function classifyInboxError(error: unknown): InboxErrorClass {
  const words = `${codeOf(error)}\n${messageOf(error)}`.toLowerCase()
  const status = statusOfError(error)
  const found = ERROR_CLASSES.find(
    ([, pattern, statuses]) => pattern.test(words) || statuses.some(known => known === status),
  )
  return found?.[0] ?? 'other'
}

export const shouldRetryInboxFetch = (errorClass: InboxErrorClass) =>
  errorClass === 'reset' || errorClass === 'upstream_5xx'

export interface InboxFetchFailure {
  error: unknown
  errorClass: InboxErrorClass
  attempts: number
}

/** Only for reads, which can be repeated: retries a short failure once. */
export async function fetchInboxWithRetry<Data>(
  fetchOnce: () => Promise<Data>,
  onRetry: (failure: InboxFetchFailure) => void,
): Promise<{ data: Data; attempts: number; firstErrorClass?: InboxErrorClass } | InboxFetchFailure> {
  const attempt = (attempts: number) =>
    fetchOnce().then(
      data => ({ data, attempts }),
      (error): InboxFetchFailure => ({ error, errorClass: classifyInboxError(error), attempts }),
    )
  const first = await attempt(1)
  if ('data' in first || !shouldRetryInboxFetch(first.errorClass)) return first
  onRetry(first)
  await pause(DEFAULT_BACKOFF_MS)
  return { ...(await attempt(2)), firstErrorClass: first.errorClass }
}

/** `ageMinutes` is the age of the saved copy that is shown instead, if there is one. */
export function inboxFailureCopy(errorClass: InboxErrorClass, ageMinutes?: number): string {
  const isOffline = errorClass === 'offline'
  if (ageMinutes !== undefined)
    return `${isOffline ? "You're offline." : 'Gmail is slow right now.'} Showing your inbox from ${lengthOfTime(ageMinutes)} ago.`
  return isOffline
    ? "You're offline. Your inbox will load when you're back online."
    : 'Could not reach Gmail right now. It usually recovers on the next refresh.'
}
