/** The sign-in for which Google is used. Created early, as it must learn of a changed sign-in at once. */
import {
  createGoogleProjectContext,
  type GoogleProjectContext,
} from '../../lib/integrations/google/projectContext'
import {
  createGoogleSessionGuard,
  type GoogleContext,
  type GoogleSessionGuard,
} from '../../lib/integrations/google/sessionGuard'
import type { Page } from '../../lib/security/pages'
import type { EarlyAreas } from '..'

const MEMBERSHIP_TIMEOUT_MS = 10_000

export interface GoogleSessionArea {
  googleSessionGuard: GoogleSessionGuard
  googleProjectContext: GoogleProjectContext
  /** Returns the context for a page whose message is trusted. Never fails. */
  googleContextForSender(page: Page, projectId?: string): Promise<GoogleContext>
}

export function assembleGoogleSession(areas: EarlyAreas): GoogleSessionArea {
  const { getConfigPayloadAsync, loadLocalFleetAccount, loadNuvroCredsAsync } = areas.account
  const { apiJson } = areas.backend

  const googleSessionGuard = createGoogleSessionGuard(async () => {
    const config = await getConfigPayloadAsync({ includeCli: false })
    const saved = await loadNuvroCredsAsync()
    // A token from the environment belongs to nobody, so nothing is saved for it.
    const isSavedSignIn = config.authToken !== '' && config.authToken === saved.token
    return { ...config, userId: (isSavedSignIn && saved.userId) || '' }
  })

  const googleProjectContext = createGoogleProjectContext({
    guard: googleSessionGuard,
    readProjectsAsync: areas.projects.readProjectsAsync,
    loadAccount: loadLocalFleetAccount,
    async fetchMemberships({ backendUrl, authToken: token }) {
      const { authorizedBusinesses } = await import('../../lib/projects/cloud/localBusinesses')
      const limits = { timeoutMs: MEMBERSHIP_TIMEOUT_MS, signal: AbortSignal.timeout(MEMBERSHIP_TIMEOUT_MS) }
      return authorizedBusinesses(
        await apiJson(backendUrl, '/api/business/workspace-picker', { token, ...limits }),
      )
    },
  })

  return {
    googleSessionGuard,
    googleProjectContext,
    googleContextForSender: (page, projectId) => googleProjectContext.capture(page.id, projectId),
  }
}
