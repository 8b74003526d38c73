import { statusOfError } from '../backend/apiCallTelemetry'

export const SIGNED_OUT_CONNECT_ERROR = 'Sign in to Nuvro first, then connect your account.'

export const CALENDAR_NOT_CONNECTED = 'Calendar is not connected.'
export const CALENDAR_UNREACHED =
  'Could not reach Google Calendar right now. It usually recovers on the next refresh.'

export const MAIL_UNCONFIRMED =
  'No answer came, so it may have been sent. Look in your sent mail before you send it again.'
export const EVENT_UNCONFIRMED =
  'No answer came, so the event may have been created. Look in the calendar before you add it again.'

export interface FailureTexts {
  expired: string
  denied: string
  otherwise: string
}

/** The sentence for a refused call. If it was made for a business, that is what was denied. */
export function failureText(error: unknown, texts: FailureTexts, businessId = ''): string {
  const status = statusOfError(error)
  if (status === 401) return texts.expired
  if (status !== 403) return texts.otherwise
  return businessId ? 'This business is not available to this login.' : texts.denied
}
