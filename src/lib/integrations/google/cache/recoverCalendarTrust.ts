import type { MainConfig } from '../../../account/configuration'
import { statusOfError } from '../../../backend/apiCallTelemetry'
import type { GoogleApiJson } from '../../../backend/apiJson'
import { type Fields, recordOf } from '../../../base/json/fields'
import { DEFAULT_ACCOUNT } from '../accountId'
import type { GoogleCacheGeneration } from './cacheState'
import type { GoogleCalendarCache } from './calendarCache'
import { captureGenerations } from './googleCaches'
import type { GoogleMailCache } from './mailCache'
import { areListedAccounts, type ListedAccount } from './productPolicy'

/**
 * Makes the calendar cache usable for people who have never listed their accounts, by listing them now. Returns a new
 * generation, or the given one after a failure.
 */
export async function recoverCalendarTrust(
  generation: GoogleCacheGeneration | null,
  mail: GoogleMailCache,
  calendar: GoogleCalendarCache,
  { backendUrl, authToken: token }: Pick<MainConfig, 'backendUrl' | 'authToken'>,
  request: GoogleApiJson,
): Promise<GoogleCacheGeneration | null> {
  if (!generation || generation.trusted || !token) return generation
  const generations = await captureGenerations(mail, calendar)
  const read = async (route: string) =>
    recordOf(await request(backendUrl, `/api/integrations/${route}`, { token, timeoutMs: 10_000 }))

  const accounts = await read('google/accounts')
    .then(
      answer => answer.accounts,
      error => (statusOfError(error) === 404 ? listFromOlderRoutes(read) : null),
    )
    .catch(() => null)
  if (!areListedAccounts(accounts)) return generation
  await mail.reconcileAll(accounts, () => true, generations)
  return calendar.snapshot()
}

async function listFromOlderRoutes(
  read: (route: string) => Promise<Fields>,
): Promise<ListedAccount[] | null> {
  const [{ accounts }, { connected }] = await Promise.all([
    read('gmail/accounts'),
    read('google-calendar/status'),
  ])
  if (!areListedAccounts(accounts) || typeof connected !== 'boolean') return null
  const withMail = accounts.map(row => row.account_id)
  const decided = (connected: boolean) => ({ connected, reauth_required: false })
  return [...new Set(connected ? [...withMail, DEFAULT_ACCOUNT] : withMail)].map(account_id => ({
    account_id,
    products: {
      gmail: decided(withMail.includes(account_id)),
      calendar: decided(connected && account_id === DEFAULT_ACCOUNT),
    },
  }))
}
