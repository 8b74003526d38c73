import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import type { Engines } from '../../lib/engines/engines'

export interface EngineReadinessNeeds {
  bridge: MainBridge
  engines: Pick<
    Engines,
    'checkCliReadinessAsync' | 'clearCliReadinessCache' | 'updateCliReadinessCache' | 'claude' | 'codex'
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
    answerOrRefuse(async () => {
      const claude = await engines.claude.readiness.checkClaudeStartupReadinessAsync()
      engines.updateCliReadinessCache({ claude })
      return { ok: true, claude }
    }),
  )

  bridge.handle('listCodexAccounts', ({ quick }) =>
    answerOrRefuse(async () => {
      const codex = await engines.codex.readiness.checkCodexStartupReadinessAsync(null, {
        quick: quick === true,
      })
      engines.updateCliReadinessCache({ codex })
      return { ok: true, codex }
    }),
  )
}
