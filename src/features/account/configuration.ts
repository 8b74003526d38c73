import type { MainBridge } from '../../../bridge/main'
import type { Account } from '../../lib/account/account'
import type { AccountNeighbours } from '../../lib/account/neighbours'
import type { PrewarmConnection } from '../../lib/backend/prewarmConnection'
import { textOf } from '../../lib/base/json/fields'
import type { NuvroCli } from '../../lib/productCli/nuvroCli'

export interface ConfigurationNeeds {
  bridge: MainBridge
  account: Account
  neighbours: Pick<AccountNeighbours, 'engines' | 'threads'>
  recheckNuvroCli: NuvroCli['recheckNuvroCli']
  prewarmNuvro2CloudConnection: PrewarmConnection
}

/** The process's first secure connection stops everything else for a tenth of a second, just when a window opens. */
const WINDOW_FIRST_MS = 1000

/** Tells the windows who is signed in and whether the person can work now. */
export function configurationFeature({
  bridge,
  account,
  neighbours: { engines, threads },
  recheckNuvroCli,
  prewarmNuvro2CloudConnection,
}: ConfigurationNeeds): void {
  bridge.handle('getConfig', async () => {
    const config = await account.getConfigPayloadAsync({ includeCli: false })
    setTimeout(prewarmNuvro2CloudConnection, WINDOW_FIRST_MS, config.backendUrl, config.authToken).unref()
    // Opening a window starts no engine: macOS would ask a new person for permissions that they can't place.
    const payload = { ...account.rendererConfigPayload(config), cli: engines.checkCliReadiness() }
    const legacyChatsAllowed = await threads.canUseLegacyChats(config)
    return { ...payload, legacyChatsAllowed: legacyChatsAllowed && account.isCurrentAccount(payload) }
  })

  bridge.handle('getCurrentOperator', ({ projectPath }) => account.loadCurrentOperator(projectPath))

  bridge.handle('getNuvroReadiness', async ({ cwd }) => {
    const [readiness, nuvroCli] = await Promise.all([
      account.getNuvroReadiness(textOf(cwd)),
      recheckNuvroCli(),
    ])
    return { ...readiness, nuvroCli }
  })
}
