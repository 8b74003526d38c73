/** Messages about a Google sign-in: exactly what is connected now, and what isn't. */
import type { GoogleAccount, GoogleAccountsResult, GoogleProduct } from '../../../types'

export const PRODUCT_LABELS: Record<GoogleProduct, string> = {
  gmail: 'Gmail',
  calendar: 'Calendar',
  drive: 'Drive',
}
export const GOOGLE_PRODUCTS = Object.keys(PRODUCT_LABELS) as GoogleProduct[]

export interface PendingSignIn {
  accountId?: string
  products: readonly GoogleProduct[]
  /** The accounts before the sign-in. */
  before: readonly GoogleAccount[]
}

export function connectedLine({
  products,
  missing = [],
  email,
  account_id,
}: Omit<GoogleAccountsResult, 'ok'>): string {
  const line = `Connected ${labels(products ?? []) || 'Google'} for ${email || account_id || 'this account'}.`
  return missing.length > 0 ? `${line} Google did not grant ${labels(missing)}.` : line
}

/** The message once the sign-in shows in the list of accounts; undefined until then. */
export function googleConnectConfirmation(
  { accounts = [] }: GoogleAccountsResult,
  pending?: PendingSignIn,
): string | undefined {
  if (!pending) return undefined
  const { accountId, products, before } = pending
  const account = accounts.find(now => {
    const earlier = before.find(({ account_id }) => account_id === now.account_id)
    return (
      (!accountId || accountId === now.account_id) &&
      products.some(product => has(now, product) && !has(earlier, product))
    )
  })
  return (
    account &&
    connectedLine({
      ...account,
      products: products.filter(product => has(account, product)),
      missing: products.filter(product => !has(account, product)),
    })
  )
}

interface Afterwards {
  /** Whether the accounts and the business's choice could be read again. */
  isRefreshed: boolean
  isBusinessDisconnected: boolean
}

export function unfinishedSignInText(
  answer: GoogleAccountsResult,
  { isRefreshed, isBusinessDisconnected }: Afterwards,
): string {
  const { account_id, products, failed = [], cleanup_incomplete } = answer
  const suffix = account_id ? ` for ${account_id}` : ''
  return [
    headline(answer, suffix),
    Array.isArray(products)
      ? `${products.length > 0 ? `${labels(products)} stayed` : 'No products remained'} connected${suffix}.`
      : (cleanup_incomplete || products === null) && 'Connections could not be checked.',
    cleanup_incomplete && 'Some cleanup could not be confirmed.',
    answer.business_assignment_unknown && 'The business account choice may not have been saved.',
    failed.length > 0 && `The ${labels(failed)} step did not finish.`,
    isBusinessDisconnected && 'The business Google account is not connected.',
    isRefreshed ? 'Try again.' : 'Could not refresh Google accounts and business settings.',
  ]
    .filter(Boolean)
    .join(' ')
}

function headline({ expired, unsupported, error }: GoogleAccountsResult, suffix: string): string {
  if (expired || unsupported) return 'This sign-in expired.'
  if (error === 'superseded') return `The Google connection changed before sign-in finished${suffix}.`
  return `Google sign-in ${error === 'access_denied' ? 'was denied' : 'did not finish'}${suffix}.`
}

const has = (account: GoogleAccount | undefined, product: GoogleProduct) =>
  account?.products[product]?.connected === true

const labels = (ids: readonly string[]): string =>
  ids.map(id => PRODUCT_LABELS[id as GoogleProduct] ?? id).join(', ')
