/** The counters of one product's accounts. Each function changes the policy in place. */
import { isAccountId } from '../accountId'
import { type CachedProduct, compareEvents, eventStamp, type GoogleProductPolicy } from './ownerRecord'

/** A row of the backend's list of accounts. */
export interface ListedAccount {
  account_id: string
  products?: Partial<Record<CachedProduct, { connected?: boolean; reauth_required?: boolean }>>
}

export const areListedAccounts = (rows: unknown): rows is ListedAccount[] =>
  Array.isArray(rows) && rows.every(row => isAccountId(row?.account_id))

/**
 * Records that the account was connected or removed, which invalidates all earlier copies. An older event never
 * overrides a newer one.
 */
export function advanceAccount(
  policy: GoogleProductPolicy,
  account: string,
  removed: boolean,
  stamp = eventStamp(),
): void {
  const last = policy.events[account]
  if (!isAccountId(account) || (last && compareEvents(last, stamp) > 0)) return
  policy.versions[account] = (policy.versions[account] ?? 0) + 1
  policy.removed = [...policy.removed.filter(other => other !== account), ...(removed ? [account] : [])]
  policy.connected[account] = !removed
  policy.events[account] = stamp
}

/** The backend has just answered for this account, so it is connected. */
export function acceptLiveAccount(policy: GoogleProductPolicy, account: string): void {
  if (policy.removed.includes(account) || !policy.connected[account]) advanceAccount(policy, account, false)
  if (policy.roster && !policy.roster.includes(account)) policy.roster.push(account)
}

export const allowedByPolicy = ({ roster, removed }: GoogleProductPolicy, account: string): boolean =>
  (roster?.includes(account) ?? true) && !removed.includes(account)

export const knownAccounts = ({ versions, roster }: GoogleProductPolicy) => [
  ...Object.keys(versions),
  ...(roster ?? []),
]

export function reconcileAccounts(
  policy: GoogleProductPolicy,
  product: CachedProduct,
  list: ListedAccount[],
) {
  const listed = list.map(row => row.account_id)
  for (const account of new Set([...knownAccounts(policy), ...listed])) {
    const isConnected = connectedInList(list, account, product)
    if (isConnected === undefined) continue
    if (isConnected !== policy.connected[account] || (isConnected && policy.removed.includes(account)))
      advanceAccount(policy, account, !isConnected)
  }
  policy.roster = listed
}

/** Undefined if the list doesn't decide it: an account that only needs a new sign-in keeps its copies. */
export function connectedInList(list: ListedAccount[], account: string, product: CachedProduct) {
  const row = list.find(({ account_id }) => account_id === account)
  if (!row) return false
  const { connected, reauth_required } = row.products?.[product] ?? {}
  if (connected === true) return true
  return connected === false && reauth_required === false ? false : undefined
}

export function holdAccount({ pending }: GoogleProductPolicy, account: string, token: string): void {
  if (!pending[account]?.includes(token)) pending[account] = [...(pending[account] ?? []), token]
}

/** Returns whether this token blocked the account. */
export function releaseAccount({ pending }: GoogleProductPolicy, account: string, token: string): boolean {
  const tokens = pending[account] ?? []
  pending[account] = tokens.filter(other => other !== token)
  if (pending[account].length === 0) delete pending[account]
  return tokens.includes(token)
}

/** Whether a removal of the account, or else of any, is unsettled. */
export const isHeld = ({ pending }: GoogleProductPolicy, account?: string): boolean =>
  (account ? (pending[account] ?? []) : Object.values(pending).flat()).length > 0
