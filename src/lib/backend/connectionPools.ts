import http from 'node:http'
import https from 'node:https'

/** Open connections to the backend, kept for the next call and shared by calls and event streams. One pool per scheme. */
export interface ConnectionPools {
  HTTP_KEEP_ALIVE_AGENT: http.Agent
  HTTPS_KEEP_ALIVE_AGENT: https.Agent
}

/**
 * An idle connection is given up after this long, or as soon as the server has said that it will: it may be closed there by
 * the time of the next call, which would fail. No request's own time limit may be the same: its connection would keep this one.
 */
const IDLE_MS = 55_000

export function createConnectionPools(): ConnectionPools {
  const limits = { keepAlive: true, maxSockets: 24, maxFreeSockets: 8, timeout: IDLE_MS }
  return {
    HTTP_KEEP_ALIVE_AGENT: new http.Agent(limits),
    HTTPS_KEEP_ALIVE_AGENT: new https.Agent(limits),
  }
}

export interface BackendRequest {
  url: URL
  /** The route as the caller gave it, for the message of the time-out. */
  pathname: string
  method?: string
  headers?: http.OutgoingHttpHeaders
  /** How long the connection may stay silent; no limit on the whole call. */
  timeoutMs: number
  signal?: AbortSignal
}

/** Prepares a request on the pool of its scheme. The caller listens, then ends it with the body. */
export function openRequest(pools: ConnectionPools, options: BackendRequest): http.ClientRequest {
  const { url, pathname, method, headers, timeoutMs, signal } = options
  const secure = url.protocol === 'https:'
  const agent = secure ? pools.HTTPS_KEEP_ALIVE_AGENT : pools.HTTP_KEEP_ALIVE_AGENT
  signal?.throwIfAborted()
  const request = (secure ? https : http).request(url, { method, headers, agent, timeout: timeoutMs })

  const cancel = () => stopRequest(request, signal?.reason)
  const giveUp = () => stopRequest(request, new Error(`${pathname} timed out after ${timeoutMs}ms`))
  // While every connection is taken the request has none whose silence could be noticed.
  const withoutConnection = setTimeout(giveUp, timeoutMs)
  signal?.addEventListener('abort', cancel)
  request.on('timeout', giveUp)
  request.once('socket', () => clearTimeout(withoutConnection))
  request.once('close', () => {
    clearTimeout(withoutConnection)
    signal?.removeEventListener('abort', cancel)
  })
  return request
}

/** Ends a request, which fails with the reason at once: by itself it would first wait for a free connection. */
export function stopRequest(request: http.ClientRequest, reason: Error) {
  request.destroy(reason)
  if (!request.socket) request.emit('error', reason)
}
