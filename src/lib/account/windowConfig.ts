import { randomUUID } from 'node:crypto'
import type { TarquenConfig } from '../../types'
import { accountOwner } from '../backend/accountOwner'
import type { MainConfig } from './configuration'

export interface WindowConfigNeeds {
  /** What is open for one person must be closed for the next. `hasLeft`: somebody was signed in before. */
  onAccountChange: (change: { hasLeft: boolean }) => void
}

/** Turns the configuration into what a window may know, and marks whose it is without telling who. */
export function createWindowConfig({ onAccountChange }: WindowConfigNeeds) {
  let account: string | undefined
  let accountSession = ''

  function markOf(key: string): string {
    if (key !== account) {
      if (account !== undefined) onAccountChange({ hasLeft: hasLeft(account, key) })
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

/** Without a user id, a renewed token looks like another account. */
const hasLeft = (before: string, now: string): boolean =>
  before !== '' && ![before, now].every(key => key.startsWith('token:'))
