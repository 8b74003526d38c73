import { DEFAULT_ACCOUNT, isAccountId } from '../../../lib/integrations/google/accountId'
import type { GmailAccount } from '../../../types'
import { windowStorage } from '../../windowStorage'

const STORAGE_KEY = 'tarquen:gmail-active-account:v1'

export function readActiveGmailAccount(): string {
  const stored = windowStorage.read(STORAGE_KEY)
  return isAccountId(stored) ? stored : DEFAULT_ACCOUNT
}

export function storeActiveGmailAccount(accountId: string): void {
  if (isAccountId(accountId)) windowStorage.write(STORAGE_KEY, accountId)
}

/** Marks exactly one as active: the chosen one, else the default one, else the first. */
export function markActiveGmailAccount(accounts: readonly GmailAccount[], chosen: string): GmailAccount[] {
  const named = (id: string) => accounts.find(({ accountId }) => accountId === id)
  const active = named(chosen) ?? named(DEFAULT_ACCOUNT) ?? accounts[0]
  return accounts.map(account => ({ ...account, active: account === active }))
}
