import type { MainBridge } from '../../../bridge/main'
import type { TurnReceipts } from '../../lib/threads/turnReceipts'
import type { ImprovementStatus } from '../../types'

export interface TurnReceiptsFeatureNeeds {
  bridge: MainBridge
  receipts: Pick<TurnReceipts, 'persistInterruptedTurnReceipt'>
  buildImprovementStatus: () => Promise<ImprovementStatus>
}

export function turnReceiptsFeature({
  bridge,
  receipts,
  buildImprovementStatus,
}: TurnReceiptsFeatureNeeds): void {
  bridge.handle('persistInterruptedTurnReceipt', receipts.persistInterruptedTurnReceipt)
  bridge.handle('getImprovementStatus', buildImprovementStatus)
}
