import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { messageOf } from '../../lib/base/errors'
import type { EngineSignIns } from '../../lib/engines/accounts/engineSignIns'
import type { Engines } from '../../lib/engines/engines'
import { saveMuseConnection } from '../../lib/engines/muse/museKey'

export interface SignInsNeeds {
  bridge: MainBridge
  home: string
  signIns: EngineSignIns
  engines: Pick<Engines, 'checkClaudeAccounts' | 'checkCodexAccounts' | 'clearCliReadinessCache'>
  broadcastModelCatalogChanged: () => void
}

/** Signing in to an engine, and choosing among its accounts. */
export function signInsFeature({
  bridge,
  home,
  signIns: { claude, codex },
  engines,
  broadcastModelCatalogChanged,
}: SignInsNeeds): void {
  bridge.handle('startClaudeLogin', request => claude.startLogin(request ?? {}).catch(notStarted))
  bridge.handle('getClaudeLoginStatus', request => claude.loginStatus(request?.loginId))
  bridge.handle('switchClaudeAccount', request =>
    answerOrRefuse(async () => {
      await claude.switchAccount(request?.profileId)
      return { ok: true, claude: await engines.checkClaudeAccounts() }
    }),
  )

  bridge.handle('startCodexLogin', request => codex.startLogin(request ?? {}).catch(notStarted))
  bridge.handle('getCodexLoginStatus', request => codex.loginStatus(request?.loginId))
  bridge.handle('switchCodexAccount', request =>
    answerOrRefuse(async () => {
      await codex.switchAccount(request?.profileId)
      // Each account has models of its own.
      broadcastModelCatalogChanged()
      return { ok: true, codex: await engines.checkCodexAccounts() }
    }),
  )

  bridge.handle('connectMuse', async ({ apiKey }) => {
    try {
      await saveMuseConnection(home, apiKey)
    } catch {
      // The words of a parser may quote the file, and with it the old key.
      return refuse('Could not save the Muse key. Check the key and your settings folder.')
    }
    engines.clearCliReadinessCache()
    return { ok: true }
  })
}

const notStarted = (error: unknown) => ({ ...refuse(messageOf(error)), pending: false })
