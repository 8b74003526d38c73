/**
 * Keeps a sign-in alive: renews the access token before it lapses, and cures a request that was refused because it
 * had lapsed. The command-line tool may renew, sign in or sign out at the same time; what it wrote always wins, and a
 * session that was signed out is never brought back.
 */
import { statusOfError } from '../backend/apiCallTelemetry'
import type { ExpiredTokenCure } from '../backend/apiJson'
import { singleFlight } from '../base/async/singleFlight'
import { DAY_MS, HOUR_MS, isRecent, MINUTE_MS } from '../base/durations'
import { isRecord } from '../base/json/json'
import { type NuvroCredentials, normalizeNuvroCredsPayload } from './credentials'
import type { CredentialsFile, SavedSignIn } from './credentialsFile'
import { expiryOf, isSamePerson } from './jwtClaims'

const DUE_WITHIN_MS = 7 * DAY_MS
const TRANSIENT_RETRY_MS = 5 * MINUTE_MS
/** A computer whose clock runs far ahead sees every token as lapsed. It renews once an hour, not at each request. */
const MIN_RENEW_INTERVAL_MS = HOUR_MS
const REFRESH_TIMEOUT_MS = 10_000

/** What started a renewal. */
export type RenewalTrigger = 'timer' | 'config' | 'config_expired' | 'request_401' | 'check'

export interface RenewalReport {
  ok: boolean
  trigger: RenewalTrigger
  /** 0 when no answer came. */
  status: number
  ms: number
}

export interface NuvroSessionNeeds {
  file: CredentialsFile
  /** Asks the backend for new tokens. */
  requestRefresh: (refreshToken: string, signal: AbortSignal) => Promise<unknown>
  /** The stored sign-in; empty when the application uses a token of another origin. */
  currentCredentials: () => Promise<NuvroCredentials>
  /** Takes the credentials that count from now on. */
  onRenewed: (credentials: NuvroCredentials) => void
  report: (renewal: RenewalReport) => void
  now?: () => number
}

export interface NuvroSession extends ExpiredTokenCure {
  dueForRenewal: (token: string, marginMs?: number) => boolean
  /** Credentials that work for as long as possible. Never fails: the given ones come back when nothing better is had. */
  ensureFresh: (
    credentials: NuvroCredentials,
    options?: { force?: boolean; trigger?: RenewalTrigger },
  ) => Promise<NuvroCredentials>
  /** Only a new sign-in helps. */
  isDead: (credentials: NuvroCredentials) => boolean
}

interface Tokens {
  token: string
  refreshToken: string
}

export function createNuvroSession({
  file,
  requestRefresh,
  currentCredentials,
  onRenewed,
  report,
  now = Date.now,
}: NuvroSessionNeeds): NuvroSession {
  const refusedRefreshTokens = new Set<string>()
  const retryAt = new Map<string, number>()
  let renewedAt = Number.NEGATIVE_INFINITY
  const renewOnce = singleFlight(renew)

  const dueForRenewal = (token: string, marginMs = DUE_WITHIN_MS) => expiryOf(token) - now() <= marginMs
  const hasExpired = (token: string) => dueForRenewal(token, 0)

  const canRenewWith = (refreshToken: string | undefined): refreshToken is string =>
    !!refreshToken && !refusedRefreshTokens.has(refreshToken) && (retryAt.get(refreshToken) ?? 0) <= now()

  const ensureFresh: NuvroSession['ensureFresh'] = async (
    credentials,
    { force = false, trigger = 'check' } = {},
  ) => {
    const { token, refreshToken } = credentials
    if (!token || !canRenewWith(refreshToken)) return credentials
    if (!force && (!dueForRenewal(token) || isRecent(renewedAt, MIN_RENEW_INTERVAL_MS, now())))
      return credentials
    return renewOnce(credentials, trigger).catch(() => credentials)
  }

  async function renew(callers: NuvroCredentials, trigger: RenewalTrigger): Promise<NuvroCredentials> {
    const saved = await file.read()
    if (isSignedOut(saved)) return {}
    const base = newerOf(callers, saved)
    if (base.token !== callers.token && !dueForRenewal(base.token!)) return adopt(base)
    if (!canRenewWith(base.refreshToken)) return base
    const tokens = await askForTokens(base.refreshToken, trigger)
    return settle(base, tokens)
  }

  async function askForTokens(refreshToken: string, trigger: RenewalTrigger): Promise<Tokens | undefined> {
    const startedAt = now()
    let answer: unknown
    let status = 200
    try {
      answer = await requestRefresh(refreshToken, AbortSignal.timeout(REFRESH_TIMEOUT_MS))
    } catch (error) {
      status = statusOfError(error)
    }
    const { access_token: token, refresh_token: next } = isRecord(answer) ? answer : {}
    const ok = typeof token === 'string' && token !== ''
    report({ ok, trigger, status, ms: now() - startedAt })
    if (ok) {
      retryAt.delete(refreshToken)
      renewedAt = now()
      return { token, refreshToken: typeof next === 'string' && next ? next : refreshToken }
    }
    if (status === 401 || status === 403) refusedRefreshTokens.add(refreshToken)
    else retryAt.set(refreshToken, now() + TRANSIENT_RETRY_MS)
  }

  /** What counts after the backend was asked; new tokens are saved. */
  const settle = (base: NuvroCredentials, tokens: Tokens | undefined) =>
    file.change(async ({ write }) => {
      // Seconds have passed: somebody may have signed out, or signed in again.
      const saved = await file.read()
      if (isSignedOut(saved)) return {}
      if (saved.state === 'read' && saved.credentials.token !== base.token) return adopt(saved.credentials)
      if (!tokens) return base
      // Without the file's other keys it can't be written; the new tokens then live in memory.
      if (saved.state !== 'read') return adopt({ ...base, ...tokens })
      const { token, refreshToken: refresh_token } = tokens
      const record = { ...saved.record, token, refresh_token, saved_at: new Date(now()).toISOString() }
      await write(record).catch(() => {})
      return adopt(normalizeNuvroCredsPayload(record))
    })

  function adopt(credentials: NuvroCredentials) {
    onRenewed(credentials)
    return credentials
  }

  async function retryAfterExpiredToken(
    error: unknown,
    token: string,
    resend: (newToken: string) => Promise<unknown>,
  ) {
    if (!isExpiredTokenError(error, token)) throw error
    const stored = await currentCredentials()
    // Only the stored sign-in can be renewed, and a request is sent again for nobody but its own person.
    if (!stored.token || !isSamePerson(stored.token, token)) throw error
    const newToken = await workingTokenBeside(token, stored)
    if (!newToken) throw markExpired(error)
    // Somebody else may have signed in during the renewal.
    if (!isSamePerson(newToken, token)) throw error
    try {
      return await resend(newToken)
    } catch (refusal) {
      throw isExpiredTokenError(refusal, newToken) ? markExpired(refusal) : refusal
    }
  }

  async function workingTokenBeside(refused: string, stored: NuvroCredentials): Promise<string | undefined> {
    if (stored.token !== refused && !hasExpired(stored.token!)) return stored.token
    const { token } = await ensureFresh(stored, { force: true, trigger: 'request_401' })
    return token === refused || token === stored.token ? undefined : token
  }

  function isExpiredTokenError(error: unknown, token: string): boolean {
    const { message } = (error ?? {}) as { message?: unknown }
    return statusOfError(error) === 401 && (/expired/i.test(String(message)) || hasExpired(token))
  }

  return {
    dueForRenewal,
    ensureFresh,
    isDead: ({ token, refreshToken }) =>
      !!token && (refreshToken ? refusedRefreshTokens.has(refreshToken) : hasExpired(token)),
    retryAfterExpiredToken,
  }
}

const isSignedOut = (saved: SavedSignIn) =>
  saved.state === 'missing' || (saved.state === 'read' && !saved.credentials.token)

/** The file's sign-in, unless it can't be read or has less to renew with than the caller's. */
function newerOf(callers: NuvroCredentials, saved: SavedSignIn): NuvroCredentials {
  if (saved.state !== 'read') return callers
  const { credentials } = saved
  return credentials.token !== callers.token || credentials.refreshToken ? credentials : callers
}

const markExpired = (error: unknown) => Object.assign(error as Error, { signInExpired: true })
