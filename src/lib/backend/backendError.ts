import { isRecord, jsonOf } from '../base/json/json'

/** What a refused call fails with: the server's own wording, and the facts behind it. */
export class BackendError extends Error {
  override name = 'BackendError'
  /** The server's wait before a next try, as it came and in milliseconds where it can be read. */
  retryAfter?: string
  retryAfterMs?: number
  /** The sign-in could not be renewed; only signing in again helps. */
  signInExpired?: boolean

  constructor(
    message: string,
    /** The HTTP status; absent where the server named none. */
    readonly statusCode: number | undefined,
    readonly detail: unknown,
  ) {
    super(message)
  }
}

/** Reads the server's refusal from the body of a failed answer, whatever form that has. */
export function normalizeApiError(statusCode: number, bodyText: string): BackendError {
  const body = jsonOf(bodyText)
  const reason = isRecord(body) ? body.detail || body.error : undefined
  const detail = reason || bodyText || `HTTP ${statusCode}`
  return new BackendError(wordingOf(detail), statusCode, detail)
}

function wordingOf(detail: unknown): string {
  if (typeof detail === 'string') return detail
  const { user_message, message, error } = isRecord(detail) ? detail : {}
  const sentence = [user_message, message, error].find(text => typeof text === 'string' && text)
  return String(sentence ?? JSON.stringify(detail))
}

/** A `Retry-After` header as milliseconds from now: it holds seconds or a date. */
export function retryAfterMs(header: string, now: number): number | undefined {
  const seconds = header.trim() ? Number(header) : Number.NaN
  const wait = Number.isNaN(seconds) ? Date.parse(header) - now : seconds * 1000
  return Number.isFinite(wait) ? Math.max(0, Math.round(wait)) : undefined
}
