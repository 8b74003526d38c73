/** Lists one view of a mailbox. A good listing is saved, and shown again with its age when a later one fails. */
import type { InboxSnapshot } from '../../../types'
import type { MainConfig } from '../../account/configuration'
import { statusOfError } from '../../backend/apiCallTelemetry'
import { MINUTE_MS } from '../../base/durations'
import { messageOf } from '../../base/errors'
import { finiteNumber, trimmedTextOf } from '../../base/json/fields'
import { clampInteger } from '../../base/text/clampInteger'
import { chosenAccount, DEFAULT_ACCOUNT } from '../google/accountId'
import { googleCaller } from '../google/googleCaller'
import { fetchInboxWithRetry, type InboxFetchFailure, inboxFailureCopy } from './inboxFetch'
import { INBOX_VIEW_QUERIES, inboxViewOf, MOST_ROWS, normalizeInboxMessages } from './inboxRows'
import { type InMailbox, MAIL_TIMEOUT_MS, type MailNeeds, MESSAGES_ROUTE, timedLog } from './mailNeeds'

export interface ListingRequest extends InMailbox {
  view?: unknown
  limit?: unknown
  query?: unknown
  /** Returns the saved copy without using the network. */
  cacheOnly?: boolean
}

type Listing = ReturnType<typeof planListing>
type Log = ReturnType<typeof timedLog>

const NOTHING = { ok: false, connected: false, messages: [] }

export function createInboxListing(needs: MailNeeds) {
  const { googleMailCache: cache, logTelemetry } = needs

  async function listSaved({ view, query, account, isSaved }: Listing, log: Log): Promise<InboxSnapshot> {
    const copy = isSaved ? await cache.read(view, account) : null
    if (!copy) return { ...NOTHING, cached: false, connected: !isSaved }
    const { ageMs, ...listing } = copy
    log({ ok: true, cached: true, view, count: listing.messages.length, ageMs })
    return { ok: true, cached: true, stale: true, connected: true, view, query, ...listing }
  }

  async function listLive(plan: Listing, log: Log): Promise<InboxSnapshot> {
    const { view, query, limit, account, businessId, isSearch } = plan
    const generation = await cache.snapshot(account)
    const caller = await googleCaller(needs, businessId)
    if (!caller) {
      log({ ok: false, connected: false, reason: 'no_auth_token' })
      return { ...NOTHING, error: 'Sign in to Nuvro to read your inbox.' }
    }

    const route = `${MESSAGES_ROUTE}?q=${encodeURIComponent(query)}&max_results=${limit}${account && `&account_id=${account}`}`
    const fetched = await fetchInboxWithRetry(
      async () => {
        const answer = await caller.call(route, { timeoutMs: MAIL_TIMEOUT_MS })
        // A login page of a network must not look like an empty mailbox.
        if (Object.keys(answer).length === 0) throw new Error('Could not read Gmail.')
        return answer
      },
      ({ error, errorClass }) =>
        logTelemetry('inbox_snapshot', {
          ok: false,
          retried: true,
          view,
          errorClass,
          error: messageOf(error).slice(0, 200),
        }),
    )
    if (!('data' in fetched)) return afterFailure(plan, fetched, caller.config, log)
    if (generation && !(await cache.current(generation, account)))
      return { ...NOTHING, error: 'The Google connection changed. Refresh your inbox to try again.' }

    const { data, attempts, firstErrorClass } = fetched
    const messages = normalizeInboxMessages(data.messages, limit)
    const count = messages.length
    const listing = {
      messages,
      total: finiteNumber(data.count) || count,
      updatedAt: new Date().toISOString(),
    }
    if (plan.isSaved) await cache.write(view, listing, account, generation)
    if (!isSearch && !businessId) {
      const accountId = account || DEFAULT_ACCOUNT
      void needs.noteInboxSnapshot({
        ok: true,
        view,
        accountId,
        isSearch,
        total: listing.total,
        messageCount: count,
      })
    }
    log({ ok: true, connected: true, view, search: isSearch, count, attempts, firstErrorClass })
    return { ok: true, connected: true, view, query, ...listing }
  }

  /** A slow or unreachable backend never makes the account look disconnected. */
  async function afterFailure(
    { view, query, account, businessId, isSaved }: Listing,
    { error, errorClass, attempts }: InboxFetchFailure,
    config: MainConfig,
    log: Log,
  ): Promise<InboxSnapshot> {
    const message = messageOf(error, 'Could not read Gmail.')
    const isShutOut = statusOfError(error) === 401 || /unauthorized|sign in|not connected/i.test(message)
    const hint = businessId ? null : await needs.integrationConnectedHint('gmail', config)
    const connected = !isShutOut && hint !== false
    const offline = errorClass === 'offline'
    const facts = { connected, view, errorClass, attempts, error: message.slice(0, 200) }

    const copy = isSaved && !isShutOut ? await cache.read(view, account) : null
    if (!copy) {
      log({ ok: false, ...facts })
      return { ...NOTHING, connected, offline, error: connected ? inboxFailureCopy(errorClass) : message }
    }
    const { ageMs, ...listing } = copy
    const ageMinutes = Math.max(1, Math.round(ageMs / MINUTE_MS))
    log({ ok: true, stale: true, count: listing.messages.length, ageMinutes, ...facts })
    const errorText = inboxFailureCopy(errorClass, ageMinutes)
    return { ok: true, connected, stale: true, offline, view, query, ...listing, error: errorText }
  }

  return (request: ListingRequest): Promise<InboxSnapshot> =>
    (request.cacheOnly ? listSaved : listLive)(planListing(request), timedLog(logTelemetry, 'inbox_snapshot'))
}

function planListing(request: ListingRequest) {
  const { businessId } = request
  const view = inboxViewOf(request.view)
  const query = trimmedTextOf(request.query).slice(0, 200) || INBOX_VIEW_QUERIES[view]
  const account = chosenAccount(request.accountId)
  const isSearch = query !== INBOX_VIEW_QUERIES[view]
  const limit = clampInteger(Number(request.limit) || 25, 1, MOST_ROWS, MOST_ROWS)
  return {
    view,
    query,
    limit,
    account,
    businessId,
    isSearch,
    isSaved: !isSearch && !businessId && account !== '',
  }
}
