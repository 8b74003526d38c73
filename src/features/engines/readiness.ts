import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import type { Engines } from '../../lib/engines/engines'

export interface EngineReadinessNeeds {
  bridge: MainBridge
  engines: Pick<
    Engines,
    'checkCliReadinessAsync' | 'clearCliReadinessCache' | 'checkClaudeAccounts' | 'checkCodexAccounts'
  >
}

/** Has every engine's program run, for a person who wants to know which ones they can use. */
export function engineReadinessFeature({ bridge, engines }: EngineReadinessNeeds): void {
  bridge.handle('refreshLocalCli', ({ quick }) => {
    engines.clearCliReadinessCache()
    return answerOrRefuse(async () => {
      return {
        ok: true,
        cli: await engines.checkCliReadinessAsync(undefined, { quick: quick !== false }),
      }
    })
  })

  bridge.handle('listClaudeAccounts', () =>
    answerOrRefuse(async () => ({ ok: true, claude: await engines.checkClaudeAccounts() })),
  )

  bridge.handle('listCodexAccounts', ({ quick }) =>
    answerOrRefuse(async () => ({
      ok: true,
      codex: await engines.checkCodexAccounts({ quick: quick === true }),
    })),
  )
}
