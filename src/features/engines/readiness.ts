import type { MainBridge } from '../../../bridge/main'
import type { Engines } from '../../lib/engines/engines'
import { messageOf } from '../../lib/engines/localEngineError'

export interface EngineReadinessNeeds {
  bridge: MainBridge
  engines: Pick<Engines, 'checkCliReadinessAsync' | 'clearCliReadinessCache'>
}

/** Has every engine's program run, for a person who wants to know which ones they can use. */
export function engineReadinessFeature({ bridge, engines }: EngineReadinessNeeds): void {
  bridge.handle('refreshLocalCli', async ({ quick }) => {
    engines.clearCliReadinessCache()
    try {
      return {
        ok: true,
        cli: await engines.checkCliReadinessAsync(undefined, { quick: quick !== false }),
      }
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
  })
}
