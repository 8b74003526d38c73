import { userInfo } from 'node:os'
import type { Settings } from '../application/settings'
import { accountOwner } from '../backend/accountOwner'
import type { BackendClient } from '../backend/backendClient'
import type { QueueFileOperation } from '../base/files/fileQueue'
import type { Page } from '../security/pages'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { createConfiguration } from './configuration'
import { createCredentialsFile } from './credentialsFile'
import { createCredentialsStore } from './credentialsStore'
import { createCurrentOperator } from './currentOperator'
import { createDefaultAgent } from './defaultAgent'
import { loadLocalFleetAccount } from './localFleetAccount'
import type { AccountNeighbours } from './neighbours'
import { createNuvroReadiness } from './nuvroReadiness'
import { createNuvroSession } from './nuvroSession'
import { createSessionUpkeep } from './sessionUpkeep'
import { createWindowConfig } from './windowConfig'

export interface AccountNeeds {
  home: string
  env: NodeJS.ProcessEnv
  settings: Pick<Settings, 'backendUrl' | 'appUrl'>
  isPackaged: boolean
  ensureTarquenDirAsync: () => Promise<string>
  queueFileOperation: QueueFileOperation
  logTelemetry: LogTelemetry
  backend: Pick<BackendClient, 'apiJson' | 'apiJsonCached' | 'noteSignedInAccount'>
  neighbours: AccountNeighbours
  now?: () => number
}

export type Account = ReturnType<typeof createAccount>

/** The person's account as the main process knows it. There is one of it: a sign-in has one file and one renewal. */
export function createAccount(needs: AccountNeeds) {
  const { home, env, settings, queueFileOperation, logTelemetry, backend, neighbours, now } = needs
  const { engines, google, browser, notifications, ambient, projects, achievements, cloudFolders } =
    neighbours

  const file = createCredentialsFile({ home, queueFileOperation })
  const { rememberNuvroCreds, ...credentials } = createCredentialsStore({
    file,
    beginAccountChange: google.beginChange,
    now,
  })
  const { loadNuvroCredsAsync } = credentials

  const nuvroSession = createNuvroSession({
    file,
    // Only the refresh token: anything beside it would send the request to another kind of renewal.
    requestRefresh: (refresh_token, signal) =>
      backend.apiJson(settings.backendUrl, '/api/auth/refresh', {
        method: 'POST',
        body: { refresh_token },
        signal,
      }),
    currentCredentials: async () => (env.TARQUEN_AUTH_TOKEN ? {} : loadNuvroCredsAsync()),
    onRenewed: rememberNuvroCreds,
    report: renewal => logTelemetry('nuvro_session_renew', { ...renewal }),
    now,
  })
  const { freshNuvroCredsAsync, startNuvroSessionRenewLoop } = createSessionUpkeep({
    session: nuvroSession,
    loadNuvroCredsAsync,
    env,
  })

  const configuration = createConfiguration({
    ...needs,
    currentCredentials: async () => freshNuvroCredsAsync(await loadNuvroCredsAsync()),
    isDead: nuvroSession.isDead,
    noteSignedInAccount: backend.noteSignedInAccount,
    checkCliReadinessAsync: engines.checkCliReadinessAsync,
  })
  const reads = { ...configuration, apiJsonCached: backend.apiJsonCached }

  /** Names the signed-in person, as `accountOwner` does. Never fails: a sign-in that can't be read counts as none. */
  async function whoIsIn(): Promise<string> {
    const { token, userId } = await loadNuvroCredsAsync()
    const { backendUrl } = settings
    return accountOwner({ backendUrl, authToken: env.TARQUEN_AUTH_TOKEN || token, userId })
  }
  const shownOwners = new WeakMap<Page, string>()

  return {
    ...credentials,
    ...configuration,
    ...createWindowConfig({
      onAccountChange({ hasLeft }) {
        if (hasLeft) ambient.endListening('signed_out')
        browser.closeAccountPindrellTabs()
        notifications.forgetPerson()
        cloudFolders.refresh()
      },
    }),
    whoIsIn,
    noteShownOwner: (page: Page, owner: string) => void shownOwners.set(page, owner),
    /** Whether the page still shows somebody else than is signed in. */
    async showsAnother(page: Page): Promise<boolean> {
      const [shown, owner] = [shownOwners.get(page), await whoIsIn()]
      return !!shown && !!owner && shown !== owner
    },
    nuvroSession,
    startNuvroSessionRenewLoop,
    getDefaultAgentId: createDefaultAgent(backend.apiJson),
    loadLocalFleetAccount: () =>
      loadLocalFleetAccount({ ...configuration, loadNuvroCredsAsync, apiJson: backend.apiJson }),
    getNuvroReadiness: createNuvroReadiness({ ...reads, ...projects, ...engines }),
    loadCurrentOperator: createCurrentOperator({ ...reads, ...projects, env, achievements, systemUsername }),
  }
}

/** Empty for a user without a name, as in some containers. */
function systemUsername(): string {
  try {
    return userInfo().username
  } catch {
    return ''
  }
}
