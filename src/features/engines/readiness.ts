import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import type { Engines } from '../../lib/engines/engines'

export interface EngineReadinessNeeds {
  bridge: MainBridge
  engines: Pick<Engines, 'checkCliReadinessAsync' | 'clearCliReadinessCache'>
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
}
