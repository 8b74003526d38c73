/** What the lanes' readiness means for the person. A lane with proof takes precedence over the whole batch. */
import { NO_AUTHORITY } from '../batch'
import { laneAskBundleCommand } from '../commands'
import {
  buildLaneHumanApprovalHandoff,
  buildLaneHumanHoldHandoff,
  buildLaneHumanStopHandoff,
  captureApprovalCommand,
  laneApprovalText,
} from '../handoffs/laneHandoffs'
import type { CompanyShapePostMergeState, CompanyShapePreflightFreshness } from '../receipts/preflight'
import {
  askBundleRefreshCommand,
  buildPostMergeProofInventoryCommand,
  type CompanyShapeNextSafeCommand,
  lanePacketRefreshCommand,
} from './safeCommands'
import type { CompanyShapeSplitLaneReadiness as Readiness } from './splitLaneReadiness'
import { fenced, SEPARATELY_BLOCKED } from './wording'

export type CompanyShapeSplitLaneDecision = {
  schema: string
  scope: 'split-lane' | 'post-merge'
  state: 'ready-for-human-decision' | 'hold-for-refresh' | 'post-merge-proof-required'
  /** Set only if the person may be asked. */
  recommendedLaneId: string | null
  readyCount?: number
  totalCount?: number
  safeToAskHumanApproval: boolean
  safeToAct: boolean
  preflightFreshness: CompanyShapePreflightFreshness | null
  nextHumanAsk: string | null
  nextSafeCommand: CompanyShapeNextSafeCommand | null
  fullBatchAuthority: string
  externalActionsAllowed: boolean
  guardrails?: string[]
}

const HOLD: CompanyShapeSplitLaneDecision = {
  schema: 'nuvro.feedback_batch_split_lane_decision.v1',
  scope: 'split-lane',
  state: 'hold-for-refresh',
  recommendedLaneId: null,
  safeToAskHumanApproval: false,
  safeToAct: false,
  preflightFreshness: null,
  nextHumanAsk: null,
  nextSafeCommand: null,
  fullBatchAuthority: 'blocked-separate-from-lane-decision',
  externalActionsAllowed: false,
}

export function buildSplitLaneDecision(
  readiness: Readiness,
  postMerge: CompanyShapePostMergeState,
): CompanyShapeSplitLaneDecision {
  if (postMerge.allPrsMerged)
    return {
      ...HOLD,
      scope: 'post-merge',
      state: 'post-merge-proof-required',
      nextSafeCommand: buildPostMergeProofInventoryCommand(),
      fullBatchAuthority: 'merge-approval-obsolete-prs-already-merged',
      guardrails: [
        'do not ask for merge approval after PRs are already merged',
        'collect production proof before feedback mutation',
        'customer-facing proof remains blocked',
      ],
    }
  const recommended = readiness.lanes.find(({ laneId }) => laneId === readiness.recommendedLaneId)
  if (!recommended) {
    const lane = laneToRefresh(readiness)
    return {
      ...HOLD,
      preflightFreshness: lane?.preflightFreshness ?? null,
      nextSafeCommand: hasRefreshableSplitLaneProof(readiness) ? askBundleRefreshCommand(lane?.laneId) : null,
    }
  }
  return {
    schema: HOLD.schema,
    scope: 'split-lane',
    state: 'ready-for-human-decision',
    recommendedLaneId: recommended.laneId,
    readyCount: readiness.readyCount,
    totalCount: readiness.totalCount,
    safeToAskHumanApproval: true,
    safeToAct: false,
    preflightFreshness: recommended.preflightFreshness ?? null,
    nextHumanAsk: readiness.recommendedAsk,
    nextSafeCommand: lanePacketRefreshCommand(recommended.laneId),
    fullBatchAuthority: HOLD.fullBatchAuthority,
    externalActionsAllowed: false,
    guardrails: [
      'lane decision only',
      'does not approve the full PR batch',
      'does not approve production actions without explicit human approval',
      'feedback mutation remains a separate later approval',
    ],
  }
}

export function buildCurrentLaneDecisionHandoff(decision: CompanyShapeSplitLaneDecision) {
  const laneId = decision.recommendedLaneId
  if (!laneId) return null
  return {
    laneId,
    state: decision.state,
    safeToAskHumanApproval: true,
    ...NO_AUTHORITY,
    approvalText: laneApprovalText(laneId),
    humanAsk: decision.nextHumanAsk,
    humanApprovalHandoff: buildLaneHumanApprovalHandoff(laneId),
    humanHoldHandoff: buildLaneHumanHoldHandoff(laneId),
    humanStopHandoff: buildLaneHumanStopHandoff(laneId),
    nextCommandAfterApproval: captureApprovalCommand(laneId),
  }
}

export function splitLaneTopBlocker(
  readiness: Readiness,
  ofBatch: string,
  postMerge: CompanyShapePostMergeState,
) {
  if (postMerge.allPrsMerged || !hasRefreshableSplitLaneProof(readiness)) return ofBatch
  const ofLanes = readiness.recommendedLaneId
    ? `human decision ready for ${readiness.recommendedLaneId}: ${readyShare(readiness)} split lanes are ready for lane-scoped human decisions`
    : 'split-lane proof needs a just-in-time ask-bundle refresh'
  return `${ofLanes}${SEPARATELY_BLOCKED}${ofBatch}`
}

export function splitLaneHumanAsk(
  readiness: Readiness,
  ofBatch: string | null,
  postMerge: CompanyShapePostMergeState,
) {
  if (postMerge.allPrsMerged || !hasRefreshableSplitLaneProof(readiness)) return ofBatch
  if (!readiness.recommendedAsk)
    return fenced(
      'Hold merge/deploy/live canaries until the lane ask bundle refreshes split-lane proof.',
      '',
      `Next safe command: ${laneAskBundleCommand(laneToRefresh(readiness)?.laneId)}`,
      'The bundle is read-only, writes receipts, and still does not approve production or feedback mutation.',
    )
  return fenced(
    readiness.recommendedAsk,
    '',
    `${readyShare(readiness)} split lanes currently have fresh lane-local proof. Approving a lane still requires explicit human approval and does not approve feedback mutation.`,
    'No production or feedback mutation is approved until the human chooses a lane.',
  )
}

export const readyShare = ({ readyCount, totalCount }: Readiness): string => `${readyCount}/${totalCount}`

const hasRefreshableSplitLaneProof = ({ lanes }: Readiness) =>
  lanes.some(lane => lane.receiptPath || lane.sourceReadinessState)

/** The first lane whose packet names a blocker, else the first with a packet. */
function laneToRefresh({ lanes }: Readiness) {
  const withPacket = lanes.filter(lane => lane.preflightFreshness)
  return withPacket.find(lane => lane.blockers.length > 0) ?? withPacket[0]
}
