import type { MainBridge } from '../../../bridge/main'
import type { ImprovementRuns } from '../../lib/engines/codex/improve/improvementRuns'

export interface ImprovementNeeds {
  bridge: MainBridge
  runs: ImprovementRuns
  showInternalReceipts: boolean
}

/** The person has been asked before the request gets here (`executionPolicy.ts`). */
export function improvementFeature({ bridge, runs, showInternalReceipts }: ImprovementNeeds): void {
  bridge.handle('runLocalCodexImprovement', asked =>
    showInternalReceipts
      ? runs.runLocalCodexImprovementOnce(asked?.projectPath)
      : { ok: false as const, status: 'blocked', error: 'Internal receipts are disabled.' },
  )
}
