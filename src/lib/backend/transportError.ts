const LOST_CONNECTION_CODES = new Set([
  'ECONNRESET',
  'EPIPE',
  'ETIMEDOUT',
  'ECONNABORTED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'EADDRNOTAVAIL',
  'ENETUNREACH',
  'EHOSTUNREACH',
])
const LOST_CONNECTION_WORDS =
  /socket hang up|getaddrinfo|connection reset|socket closed|other side closed|ssl routines/i

/** The connection failed, not the server: the same request may well succeed. */
export function isRetryableSseTransportError(error: unknown): boolean {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown }
  const name = String(code ?? '').toUpperCase()
  return (
    LOST_CONNECTION_CODES.has(name) ||
    name.startsWith('ERR_SSL_') ||
    LOST_CONNECTION_WORDS.test(String(message || error))
  )
}
