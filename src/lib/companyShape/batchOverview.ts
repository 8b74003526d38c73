/** The status packet in the few words that the hub has room for. Pages may import this. */
import type { CompanyShapeStatus } from '../../types'
import { listOf, recordOf, textOf } from '../base/json/fields'

/** Every folder gets a packet, and an empty one says to hold. That means something only where the batch has left a trace. */
export const hasBatch = (status?: CompanyShapeStatus | null): status is CompanyShapeStatus =>
  Boolean(
    status?.artifacts?.some(({ exists }) => exists) ||
      status?.approvalFreshness?.latestPreflight ||
      status?.latestLanePacket,
  )

export function batchOverview(status: CompanyShapeStatus) {
  const isMerged = status.postMergeState?.allPrsMerged === true
  // Once all is merged, no lane is asked about again.
  const lanes = listOf(isMerged ? [] : status.splitLaneReadiness?.lanes).map(laneOverview)
  const readyCount = lanes.filter(({ isReady }) => isReady).length
  const ask = textOf(status.splitLaneDecision?.nextHumanAsk)
  return {
    progress: isMerged ? 'Merged' : `${readyCount} of ${lanes.length} lanes ready`,
    headline: ask || textOf(status.topBlocker).replace(/^./, first => first.toUpperCase()),
    lanes,
    next: { label: textOf(status.nextSafeCommand?.label), command: textOf(status.nextSafeCommand?.command) },
  }
}

function laneOverview(lane: unknown) {
  const { laneId, safeToAskHumanApproval, receiptPath, blockers } = recordOf(lane)
  const isReady = safeToAskHumanApproval === true
  return {
    id: textOf(laneId),
    isReady,
    state: isReady ? 'Ready' : receiptPath ? 'Held' : 'No proof yet',
    blockers: listOf(blockers).join('; '),
  }
}
