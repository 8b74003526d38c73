import type { MainConfig } from '../account/configuration'
import { DEFAULT_BACKEND_URL } from '../application/settings'
import type { BackendClient } from '../backend/backendClient'
import { recordOf } from '../base/json/fields'

/** Account ids. One is added only when the product's owner has approved it. */
const APPROVED_ACCOUNTS: ReadonlySet<string> = new Set()

/** Whether the signed-in person may open the cloud chats of earlier versions. Never fails. */
export async function canUseLegacyChats(
  {
    authToken,
    signInExpired,
    userId,
    backendUrl,
  }: Pick<MainConfig, 'authToken' | 'signInExpired' | 'userId' | 'backendUrl'>,
  readProfile: BackendClient['apiJsonCached'],
  approved = APPROVED_ACCOUNTS,
): Promise<boolean> {
  if (!authToken || signInExpired || !approved.has(userId) || backendUrl !== DEFAULT_BACKEND_URL) return false
  // The saved id is only a claim: the backend says whose token it is.
  const profile = await readProfile(
    backendUrl,
    '/api/profile/me',
    { token: authToken, timeoutMs: 5000 },
    { ttlMs: 30_000 },
  ).catch(() => undefined)
  const { id } = recordOf(profile)
  return !!id && String(id) === userId
}
