/** The three requests through which this computer gets its steps. It only ever calls out. */

import { LOOPBACK_HOSTS } from '../../backend/backendUrl'
import { type Fields, finiteNumber, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import type { StepResult } from './stepGate'

/** The backend holds a poll open for up to 25 seconds. */
const POLL_TIMEOUT_MS = 35_000
const REQUEST_TIMEOUT_MS = 10_000

export interface JobsBackendNeeds {
  fetch: typeof fetch
  /** Called for every request, so that a renewed token is used at once and a sign-out stops the requests. */
  getAuth(): Promise<{ baseUrl: string; token: string }>
  getDesktopId(): Promise<string>
  version: string
}

export interface Call {
  id: unknown
  jobId: string
  name: string
  args: Fields
  /** By the backend's clock. */
  expiresAt: number | null
}

interface Sent {
  query?: Record<string, string>
  body?: object
  timeoutMs?: number
  signal?: AbortSignal
}

export function createJobsBackend({ fetch, getAuth, getDesktopId, version }: JobsBackendNeeds) {
  let clockSkew = 0

  async function request(route: string, { query, body, timeoutMs = REQUEST_TIMEOUT_MS, signal }: Sent) {
    const { baseUrl, token } = await getAuth()
    if (!baseUrl || !token) throw failure('Not signed in to Nuvro.', { code: 'signed_out' })
    const url = new URL(`api/desktop/browser/${route}`, baseUrl.replace(/\/*$/, '/'))
    url.search = String(new URLSearchParams(query))
    if (url.protocol !== 'https:' && !(url.protocol === 'http:' && LOOPBACK_HOSTS.includes(url.hostname)))
      throw failure('The Nuvro server address is not https.', { code: 'insecure_backend' })

    signal?.throwIfAborted()
    const ending = new AbortController()
    const end = () => ending.abort()
    const timer = setTimeout(end, timeoutMs)
    signal?.addEventListener('abort', end)
    try {
      const response = await fetch(url, {
        method: body ? 'POST' : 'GET',
        headers: {
          Accept: 'application/json',
          Authorization: `Bearer ${token}`,
          ...(body && { 'Content-Type': 'application/json' }),
        },
        body: body && JSON.stringify(body),
        signal: ending.signal,
      })
      const serverTime = parseTime(response.headers.get('Date'))
      if (serverTime !== null) clockSkew = serverTime - Date.now()
      // Read within the time limit: a stalled body would end the polling for good.
      return { ok: response.ok, status: response.status, text: await response.text() }
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
    }
  }

  return {
    serverNow: (): number => Date.now() + clockSkew,

    presence: async (enabled: boolean) =>
      request('presence', { body: { desktop_id: await getDesktopId(), enabled, version } }),

    /** Undefined when no step is queued. */
    async next(signal: AbortSignal): Promise<Call | undefined> {
      const query = { desktop_id: await getDesktopId() }
      const { ok, status, text } = await request('next', { query, timeoutMs: POLL_TIMEOUT_MS, signal })
      if (status === 403) throw failure('Not on the pilot list.', { code: 'not_on_pilot', status })
      if (!ok) throw failure(`poll failed with ${status}`, { status })
      return callOf(recordOf(jsonOf(text)))
    },

    result: async ({ id }: Call, result: StepResult) =>
      request('result', { body: { desktop_id: await getDesktopId().catch(() => ''), id, ...result } }),
  }
}

function callOf({ id, job_id, name, args, expires_at }: Fields): Call | undefined {
  if (!id) return undefined
  return {
    id,
    jobId: String(job_id ?? ''),
    name: textOf(name),
    args: recordOf(args),
    expiresAt: parseTime(expires_at),
  }
}

/** Takes seconds or milliseconds since 1970, or a date as text. */
function parseTime(value: unknown): number | null {
  const count = finiteNumber(value)
  if (count === null) return finiteNumber(Date.parse(textOf(value)))
  return count < 1e12 ? count * 1000 : count
}

const failure = (message: string, facts: { code?: string; status?: number }) =>
  Object.assign(new Error(message), facts)
