import { isRecent } from '../base/durations'
import { type ApiCallTelemetry, statusOfError } from './apiCallTelemetry'
import {
  API_TIMEOUT_MS,
  type ApiJson,
  type ApiJsonOptions,
  type GoogleApiJson,
  isGoogleRoute,
} from './apiJson'
import { accountMarker, type SignedInAccount } from './staleReads'

export interface ReadCacheOptions {
  ttlMs?: number
  /** Asks the server again instead of taking a remembered answer. A request under way still serves. */
  fresh?: boolean
}

export interface ReadCacheNeeds {
  apiJson: ApiJson
  googleApiJson: GoogleApiJson
  telemetry: ApiCallTelemetry
  now?: () => number
}

type Entry = { path: string } & (
  | { pending: Promise<unknown> }
  | { value: unknown; readAt: number; ttlMs: number }
)

const API_JSON_CACHE_MAX = 50
const WORKSPACE_PICKER_TTL_MS = 30_000

/**
 * Remembers the answers of reads that several windows repeat within seconds, and lets callers who ask for the same
 * thing at the same time share one request. They share the answer too: nobody may change it.
 */
export function createReadCache({ apiJson, googleApiJson, telemetry, now = Date.now }: ReadCacheNeeds) {
  const entries = new Map<string, Entry>()
  // A read that began before something was forgotten must not bring it back.
  let generation = 0
  let account: string | null = null

  async function apiJsonCached(
    baseUrl: string,
    pathname: string,
    options: ApiJsonOptions = {},
    { ttlMs = 10_000, fresh = false }: ReadCacheOptions = {},
  ): Promise<unknown> {
    const { method = 'GET', body, token = '', timeoutMs = API_TIMEOUT_MS } = options
    if (isGoogleRoute(pathname)) return googleApiJson(baseUrl, pathname, options)
    if (method.toUpperCase() !== 'GET' || body) return apiJson(baseUrl, pathname, options)

    const key = JSON.stringify([baseUrl, pathname, token, timeoutMs])
    const known = entries.get(key)
    if (known && 'pending' in known) return joined(known.pending, pathname)
    if (known && !fresh && isRecent(known.readAt, known.ttlMs, now())) {
      telemetry.cachedHit(pathname)
      return known.value
    }
    return asked(key, pathname, apiJson(baseUrl, pathname, options), ttlMs)
  }

  async function joined(pending: Promise<unknown>, pathname: string) {
    try {
      const value = await pending
      telemetry.cachedHit(pathname)
      return value
    } catch (error) {
      telemetry.cachedHit(pathname, 'GET', statusOfError(error))
      throw error
    }
  }

  async function asked(key: string, path: string, pending: Promise<unknown>, ttlMs: number) {
    const entry = { path, pending }
    const generationAtStart = generation
    entries.set(key, entry)
    try {
      const value = await pending
      if (generation === generationAtStart) {
        // Removed first, so that it becomes the newest.
        entries.delete(key)
        entries.set(key, { path, value, readAt: now(), ttlMs })
        if (entries.size > API_JSON_CACHE_MAX) entries.delete(entries.keys().next().value!)
      }
      return value
    } finally {
      if (entries.get(key) === entry) entries.delete(key)
    }
  }

  /** Drops the remembered answers of routes with these `prefixes`, or all. */
  function forgetApiJsonCache(prefixes?: string[]) {
    generation += 1
    for (const [key, { path }] of entries) {
      if (!prefixes || prefixes.some(prefix => path.startsWith(prefix))) entries.delete(key)
    }
  }

  /** Told at every reading of the configuration, so that nobody ever gets an answer meant for somebody else. */
  function noteSignedInAccount(signedIn: SignedInAccount) {
    const marker = accountMarker(signedIn)
    if (account !== null && account !== marker) forgetApiJsonCache()
    account = marker
  }

  /** The person's businesses and workspaces, for lists on screen. What grants access asks the server itself. */
  function workspacePickerJson(
    baseUrl: string,
    token: string,
    { timeoutMs = 10_000, signal, fresh }: { timeoutMs?: number; signal?: AbortSignal; fresh?: boolean } = {},
  ) {
    const options = { token, timeoutMs, signal }
    const ttlMs = WORKSPACE_PICKER_TTL_MS
    return apiJsonCached(baseUrl, '/api/business/workspace-picker', options, { ttlMs, fresh })
  }

  return { apiJsonCached, forgetApiJsonCache, noteSignedInAccount, workspacePickerJson }
}
