import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http'
import { jsonOf } from '../base/json/json'
import { type ApiCallTelemetry, statusOfError } from './apiCallTelemetry'
import { BackendError, normalizeApiError, retryAfterMs } from './backendError'
import { backendUrl } from './backendUrl'
import { type ConnectionPools, openRequest } from './connectionPools'
import { collectResponse } from './responseText'

export interface ApiJsonOptions {
  method?: string
  body?: unknown
  token?: string
  /** How long the connection may stay silent. */
  timeoutMs?: number
  signal?: AbortSignal
  headers?: OutgoingHttpHeaders
  /** For answers that may pass the usual megabyte. */
  maxBytes?: number
}

/** One JSON call to the backend. The answer is unchecked. */
export type ApiJson = (baseUrl: string, pathname: string, options?: ApiJsonOptions) => Promise<unknown>

export type GoogleApiJson = (
  baseUrl: string,
  pathname: string,
  options?: ApiJsonOptions & { businessId?: string },
) => Promise<unknown>

/** What the client asks of the person's sign-in: cure a call that was refused for an expired token, or fail it. */
export interface ExpiredTokenCure {
  retryAfterExpiredToken: (
    error: unknown,
    token: string,
    resend: (newToken: string) => Promise<unknown>,
  ) => Promise<unknown>
}

/** Ties a Google call to the sign-in it started with. */
export interface GoogleSessionGuard {
  request: (
    baseUrl: string,
    pathname: string,
    options: ApiJsonOptions,
    send: (options: ApiJsonOptions) => Promise<unknown>,
  ) => Promise<unknown>
}

export interface ApiJsonNeeds {
  pools: ConnectionPools
  telemetry: ApiCallTelemetry
  /** Asked when a call needs it: the session renews itself through this very client. */
  nuvroSession: () => ExpiredTokenCure
  googleSessionGuard: () => GoogleSessionGuard
  now?: () => number
}

export const API_TIMEOUT_MS = 15_000

/** The log-in page of a hotel's network, a proxy's notice: the backend hasn't heard of the call. */
const SOMEBODY_ELSE =
  'The network answered instead of Nuvro. Open any website to log in to the network, then try again.'

const GOOGLE_ROUTE = /\/integrations\/(?:gmail|google(?:-(?:calendar|drive|docs|slides))?)(?:[/?]|$)/

export const isGoogleRoute = (pathname: string) => GOOGLE_ROUTE.test(pathname)

export function createApiJson(needs: ApiJsonNeeds): { apiJson: ApiJson; googleApiJson: GoogleApiJson } {
  const { pools, telemetry, nuvroSession, googleSessionGuard, now = Date.now } = needs

  const apiJson: ApiJson = async (baseUrl, pathname, options = {}) => {
    if (isGoogleRoute(pathname)) return googleApiJson(baseUrl, pathname, options)
    const { token } = options
    try {
      return await send(baseUrl, pathname, options)
    } catch (error) {
      if (!token || statusOfError(error) !== 401) throw error
      return nuvroSession().retryAfterExpiredToken(error, token, newToken =>
        send(baseUrl, pathname, { ...options, token: newToken }),
      )
    }
  }

  // A refused Google call is never sent again with another token: it belongs to the sign-in that began it.
  const googleApiJson: GoogleApiJson = async (baseUrl, pathname, { businessId, ...options } = {}) => {
    const headers = Object.fromEntries(
      Object.entries(options.headers ?? {}).filter(([name]) => name.toLowerCase() !== 'x-business-id'),
    )
    if (businessId) headers['X-Business-Id'] = businessId
    return googleSessionGuard().request(baseUrl, pathname, { ...options, headers }, guarded =>
      send(baseUrl, pathname, guarded),
    )
  }

  return { apiJson, googleApiJson }

  async function send(baseUrl: string, pathname: string, options: ApiJsonOptions): Promise<unknown> {
    const finished = telemetry.start(pathname, options.method)
    let status = 0
    try {
      const answer = await exchange(baseUrl, pathname, options, answered => {
        status = answered
      })
      finished(status)
      return answer
    } catch (error) {
      finished(statusOfError(error) || status)
      throw error
    }
  }

  function exchange(
    baseUrl: string,
    pathname: string,
    { method = 'GET', body, token, timeoutMs = API_TIMEOUT_MS, signal, headers, maxBytes }: ApiJsonOptions,
    onStatus: (status: number) => void,
  ): Promise<unknown> {
    const url = backendUrl(baseUrl, pathname)
    const payload = body ? JSON.stringify(body) : undefined
    const request = openRequest(pools, {
      url,
      pathname,
      method,
      timeoutMs,
      signal,
      headers: {
        ...headers,
        Accept: 'application/json',
        ...(payload && { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(payload) }),
        ...(token && { Authorization: `Bearer ${token}` }),
      },
    })
    return new Promise((resolve, reject) => {
      request.on('error', reject)
      request.on('response', response => {
        onStatus(response.statusCode ?? 0)
        read(pathname, response, maxBytes).then(resolve, reject)
      })
      request.end(payload)
    })
  }

  async function read(pathname: string, response: IncomingMessage, maxBytes?: number): Promise<unknown> {
    const { text, isWhole } = await collectResponse(response, maxBytes)
    const status = response.statusCode ?? 0
    if (status >= 400) {
      const error = normalizeApiError(status, text)
      const retryAfter = response.headers['retry-after']
      if (retryAfter) {
        error.retryAfter = retryAfter
        error.retryAfterMs = retryAfterMs(retryAfter, now())
      }
      throw error
    }
    if (status >= 300 || /^\s*</.test(text)) throw new BackendError(SOMEBODY_ELSE, 502, SOMEBODY_ELSE)
    // The beginning of an answer is no JSON, and to say "nothing there" would be wrong.
    if (!isWhole) throw new Error(`${pathname} answered more than can be read`)
    return jsonOf(text) ?? null
  }
}
