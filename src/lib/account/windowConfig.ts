import { randomUUID } from 'node:crypto'
import type { TarquenConfig } from '../../types'
import { accountOwner } from '../backend/accountOwner'
import type { MainConfig } from './configuration'

export interface WindowConfigNeeds {
  /** What is open on behalf of one person must not be there for the next one. */
  onAccountChange: () => void
}

/** Turns the configuration into what a window may know, and marks whose it is without telling who. */
export function createWindowConfig({ onAccountChange }: WindowConfigNeeds) {
  let account: string | undefined
  let accountSession = ''

  function markOf(key: string): string {
    if (key !== account) {
      if (account !== undefined) onAccountChange()
      account = key
      accountSession = key && randomUUID()
    }
    return accountSession
  }

  return {
    rendererConfigPayload({ authToken, signInExpired = false, ...shared }: MainConfig): TarquenConfig {
      return {
        ...shared,
        signedIn: !!authToken && !signInExpired,
        signInExpired,
        accountOwner: accountOwner({ ...shared, authToken }),
        accountSession: markOf(accountKey(authToken, shared.userId)),
      }
    },
    /** Nobody else has signed in, and nobody out, since this configuration was made. */
    isCurrentAccount: (config: TarquenConfig) => config.accountSession === accountSession,
  }
}

function accountKey(authToken: string, userId: string): string {
  if (!authToken) return ''
  return userId ? `user:${userId}` : `token:${authToken}`
}
