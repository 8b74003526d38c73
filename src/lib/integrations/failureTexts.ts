import { statusOfError } from '../backend/apiCallTelemetry'

export const SIGNED_OUT_CONNECT_ERROR = 'Sign in to Nuvro first, then connect your account.'

export interface FailureTexts {
  expired: string
  denied: string
  otherwise: string
}

/** The sentence for a call that the backend refused. Where it was made for a business, that is what is denied. */
export function failureText(error: unknown, texts: FailureTexts, businessId = ''): string {
  const status = statusOfError(error)
  if (status === 401) return texts.expired
  if (status !== 403) return texts.otherwise
  return businessId ? 'This business is not available to this login.' : texts.denied
}
