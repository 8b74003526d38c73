/** The person's Google accounts, which the backend stores. Everything here runs inside the session guard. */
import type {
  GmailAccount,
  GmailAccountsResult,
  GoogleAccount,
  GoogleAccountsRequest,
  GoogleAccountsResult,
} from '../../../../types'
import { statusOfError } from '../../../backend/apiCallTelemetry'
import { refuse } from '../../../base/answers'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { messageOf } from '../../../base/errors'
import {
  type Fields,
  firstText,
  hasText,
  listOf,
  recordOf,
  recordsOf,
  textOf,
  trimmedTextOf,
} from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { isHttpUrl } from '../../../base/text/webAddress'
import { failureText, SIGNED_OUT_CONNECT_ERROR } from '../../failureTexts'
import { DEFAULT_ACCOUNT, isAccountId } from '../accountId'
import { captureGenerations, type GoogleCaches } from '../cache/googleCaches'
import { type GoogleCall, type GoogleCallerNeeds, googleCaller } from '../googleCaller'
import { createAccountRevisions } from './accountRevisions'
import { createGoogleAccountsClient, type GoogleAccountsClient } from './accountsClient'
import { createRemovals } from './removals'

const GMAIL_ACCOUNTS_FAILED = {
  expired: 'Session expired. Sign in again to load Gmail accounts.',
  denied: 'This login does not have access to Gmail accounts.',
  otherwise: 'Could not refresh Gmail accounts. Use Refresh to try again.',
}

export interface GoogleAccountsNeeds extends GoogleCallerNeeds {
  caches: GoogleCaches
  contextKey: () => string
  openOrdinaryExternal: (url: string) => Promise<void>
}

export type GoogleAccounts = ReturnType<typeof createGoogleAccounts>

export function createGoogleAccounts(needs: GoogleAccountsNeeds) {
  const { googleMailCache, googleCalendarCache } = needs.caches
  const revisions = createAccountRevisions(needs.contextKey)
  const { disconnectGoogleAccount, disconnectGoogleProduct } = createRemovals(googleMailCache, revisions)
  const inTurn = createKeyedQueue()

  async function list(client: GoogleAccountsClient): Promise<Fields> {
    const generations = await captureGenerations(googleMailCache, googleCalendarCache)
    const revision = revisions.googleAccountRevision()
    const answer = await client.list()
    if (answer.unsupported || Array.isArray(answer.accounts)) revision.apply()
    await googleMailCache.reconcileAll(answer.accounts, revision.isCurrent, generations)
    return answer.accounts === undefined ? answer : { ...answer, accounts: accountsOf(answer.accounts) }
  }

  async function openSignIn(started: Fields): Promise<Fields> {
    if (!isHttpUrl(started.auth_url)) return refuse('Google did not return a valid connect URL.')
    await needs.openOrdinaryExternal(started.auth_url)
    return started
  }

  async function noteSignIn(answer: Fields): Promise<Fields> {
    const { status, account_id, products } = answer
    if (status === 'connected' || status === 'error') revisions.noteGoogleAccountMutation()
    if (status === 'connected' && Array.isArray(products))
      await googleMailCache.recordEvents(textOf(account_id), products, false)
    return answer
  }

  async function act(call: GoogleCall, request: GoogleAccountsRequest): Promise<Fields> {
    const { action, accountId, products, businessId } = request
    const client = createGoogleAccountsClient(call)
    if (action === 'list') return list(client)
    if (action === 'start') return openSignIn(await client.start(accountId, products, request.next))
    if (action === 'startStatus') return noteSignIn(await client.startStatus(textOf(request.state)))
    if (action === 'defaults') return client.defaults(accountId || null, products)
    if (action === 'rename') return client.rename(textOf(accountId), request.displayName)
    if (action === 'disconnect') return disconnectGoogleAccount(call, textOf(accountId), products)
    if (action === 'businessStatus' && businessId) return client.businessStatus(businessId)
    if (action === 'assignBusiness' && businessId) return client.assignBusiness(businessId, accountId || null)
    return refuse('unknown Google accounts action')
  }

  async function answer(request: GoogleAccountsRequest): Promise<GoogleAccountsResult> {
    const caller = await googleCaller(needs, request.businessId)
    if (!caller) return refuse(SIGNED_OUT_CONNECT_ERROR)
    try {
      return { ok: true, ...(await act(caller.call, request)) }
    } catch (error) {
      const unsupported = statusOfError(error) === 404
      return { ok: false, unsupported, error: messageOf(error, 'Google accounts request failed.') }
    }
  }

  return {
    disconnectGoogleProduct,

    /** Changes of the default account reach the backend in the person's order. */
    handleGoogleAccounts: (request: GoogleAccountsRequest) =>
      request.action === 'defaults' ? inTurn('defaults', () => answer(request)) : answer(request),

    /** The accounts with Gmail, which even an older backend can list. */
    async listGmailAccounts({ businessId }: { businessId?: string }): Promise<GmailAccountsResult> {
      const none = { ok: false, accounts: [], count: 0 }
      const caller = await googleCaller(needs, businessId)
      if (!caller) return { ...none, error: SIGNED_OUT_CONNECT_ERROR }
      try {
        const isUnchanged = revisions.watchForChanges()
        const generation = await googleMailCache.snapshot()
        const answer = await caller.call('/api/integrations/gmail/accounts')
        const rows = listOf(answer.accounts).map(recordOf)
        if (!businessId && Array.isArray(answer.accounts)) {
          const connected = rows.map(({ account_id }) => ({
            account_id,
            products: { gmail: { connected: true } },
          }))
          await googleMailCache.reconcile(connected, isUnchanged, generation)
        }
        const accounts = gmailAccountsOf(rows)
        return { ok: true, accounts, count: accounts.length }
      } catch (error) {
        const status = statusOfError(error)
        const errorText = failureText(error, GMAIL_ACCOUNTS_FAILED, businessId)
        return { ...none, authExpired: status === 401, accessDenied: status === 403, error: errorText }
      }
    },
  }
}

/** Rows for the settings. Invalid ones are left out. */
const accountsOf = (rows: unknown): GoogleAccount[] =>
  recordsOf(rows)
    .filter(({ account_id }) => hasText(account_id))
    .map(({ account_id, display_name, email, products }) => ({
      account_id: textOf(account_id),
      display_name: textOf(display_name),
      email: textOf(email),
      products: Object.fromEntries(Object.entries(recordOf(products)).filter(([, state]) => isRecord(state))),
    }))

function gmailAccountsOf(rows: Fields[]): GmailAccount[] {
  const accounts = new Map<string, GmailAccount>()
  for (const row of rows) {
    const accountId = trimmedTextOf(row.account_id)
    if (!isAccountId(accountId) || accounts.has(accountId)) continue
    accounts.set(accountId, {
      accountId,
      email: firstText(row, ['email_address', 'email']).trim().slice(0, 254),
      displayName: firstText(row, ['display_name', 'name']).trim().slice(0, 100),
      active: row.active === true || accountId === DEFAULT_ACCOUNT,
    })
  }
  return [...accounts.values()]
}
