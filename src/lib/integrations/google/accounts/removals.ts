/** Removes a Google account, or one of its products, and makes sure that no saved copy is ever shown again. */
import type { GoogleProduct, Result } from '../../../../types'
import { refuse } from '../../../base/answers'
import { type Fields, listOf, recordOf } from '../../../base/json/fields'
import { DEFAULT_ACCOUNT, isAccountId } from '../accountId'
import type { GoogleMailCache } from '../cache/mailCache'
import { CACHED_PRODUCTS, type CachedProduct } from '../cache/ownerRecord'
import type { GoogleCall } from '../googleCaller'
import type { AccountRevisions } from './accountRevisions'
import { createGoogleAccountsClient } from './accountsClient'

const CLEANUP_PENDING = 'Disconnected. Offline cleanup is pending.'
const NOT_CONFIRMED = new Error('The Google account disconnect was not confirmed.')

const PRODUCT_OF_INTEGRATION = { gmail: 'gmail', 'google-calendar': 'calendar' } as const

/** Both caches share the state, so either will do. */
type Ownership = Pick<GoogleMailCache, 'beginMutation' | 'markMutation' | 'finishMutation' | 'recordEvents'>

export function createRemovals(ownership: Ownership, revisions: AccountRevisions) {
  /** Blocks the account before asking the backend, so that a running listing can't bring it back. */
  async function remove(
    account: string,
    products: CachedProduct[],
    ask: () => Promise<{ answer: Fields; removed: CachedProduct[] }>,
  ) {
    const token = await ownership.beginMutation(account, products)
    const { answer, removed } = await ask().catch(async error => {
      if (token) {
        await ownership.markMutation(token, 'aborted')
        await ownership.finishMutation(account, products, token, [])
      }
      throw error
    })
    const stamp = token ? await ownership.markMutation(token, 'confirmed') : undefined
    revisions.noteGoogleAccountMutation()
    const isRecorded = token
      ? await ownership.finishMutation(account, products, token, removed, stamp)
      : await ownership.recordEvents(account, removed, true)
    return { answer, cleanupPending: removed.length > 0 && !(token && isRecorded) }
  }

  return {
    async disconnectGoogleAccount(
      call: GoogleCall,
      account: string,
      products?: GoogleProduct[],
    ): Promise<Fields> {
      const { answer, cleanupPending } = await remove(account, [...CACHED_PRODUCTS], async () => {
        const answer = await createGoogleAccountsClient(call).disconnect(account, products)
        return { answer, removed: removedProducts(answer, account) }
      })
      return cleanupPending ? { ...answer, cleanupPending, notice: CLEANUP_PENDING } : answer
    },

    async disconnectGoogleProduct(
      call: GoogleCall,
      integration: keyof typeof PRODUCT_OF_INTEGRATION,
    ): Promise<Result<{ notice?: string }>> {
      const client = createGoogleAccountsClient(call)
      const product = PRODUCT_OF_INTEGRATION[integration]
      const revision = revisions.googleAccountRevision()
      const { unsupported: isOlderBackend, resolved } = await client.list()
      revision.apply()
      const account =
        product === 'calendar' && !isOlderBackend ? recordOf(resolved).calendar : DEFAULT_ACCOUNT
      if (!isAccountId(account))
        return refuse('Could not determine which Google Calendar account to disconnect.')

      try {
        const { cleanupPending } = await remove(account, [product], async () => {
          const answer = isOlderBackend
            ? await call(`/api/integrations/${integration}`, { method: 'DELETE' })
            : await client.disconnect(account, [product])
          const isConfirmed = answer.account_id === account && listOf(answer.removed).includes(product)
          if (!isOlderBackend && !isConfirmed) throw NOT_CONFIRMED
          return { answer, removed: [product] }
        })
        return cleanupPending ? { ok: true, notice: CLEANUP_PENDING } : { ok: true }
      } catch (error) {
        if (error === NOT_CONFIRMED) return refuse(NOT_CONFIRMED.message)
        throw error
      }
    },
  }
}

function removedProducts({ account_id, removed, remaining }: Fields, account: string): CachedProduct[] {
  if (account_id !== account || !Array.isArray(removed)) return []
  return CACHED_PRODUCTS.filter(
    product => removed.includes(product) || (Array.isArray(remaining) && !remaining.includes(product)),
  )
}
