/** Reads the proof that the lanes have collected: up to a person's approval, and after production. */
import type { Fields } from '../../base/json/fields'
import {
  buildCustomerProofSendApprovalHandoff,
  buildCustomerProofSendReceiptHandoff,
  buildParentCloseoutReviewHandoff,
  buildParentCompletionAuditHandoff,
} from '../handoffs/closeoutHandoffs'
import { findRecentLaneHumanApproval, reconcileLaneExecutionPlanReceipt } from '../handoffs/laneApproval'
import { readCloseoutChain } from '../receipts/closeoutSummaries'
import type { NewestReceipt } from '../receipts/discovery'
import { summarizeLaneAskBundleReceipt, summarizeLaneExecutionPlanReceipt } from '../receipts/planSummaries'
import type { CompanyShapePostMergeState } from '../receipts/preflight'
import { summarizeLaneRefreshReceipt } from '../receipts/stepSummaries'
import {
  annotateLaneCurrentness,
  annotateLanePacketCurrentness,
  annotateLaneRefreshCurrentness,
  selectLatestLanePacket,
} from './currentness'
import { buildApprovalCaptureNextSafeCommand } from './safeCommands'
import { buildCurrentLaneDecisionHandoff, buildSplitLaneDecision } from './splitLaneDecision'
import { buildSplitLaneReadiness } from './splitLaneReadiness'

export type LaneProof = Awaited<ReturnType<typeof readLaneProof>>
export type CloseoutProof = Awaited<ReturnType<typeof readCloseoutProof>>

export async function readLaneProof(
  newest: NewestReceipt,
  task: Fields | null,
  postMerge: CompanyShapePostMergeState,
  now: number,
) {
  const refresh = summarizeLaneRefreshReceipt(await newest('refresh-lanes'))
  const bundle = summarizeLaneAskBundleReceipt(await newest('lane-ask-bundle'))
  const claimedPlan = summarizeLaneExecutionPlanReceipt(await newest('lane-execution-plan'))
  const plan = reconcileLaneExecutionPlanReceipt(claimedPlan, bundle)
  const readiness = await buildSplitLaneReadiness(newest, now)
  const decision = buildSplitLaneDecision(readiness, postMerge)
  const approval = findRecentLaneHumanApproval(task, decision.recommendedLaneId, now)
  return {
    latestLaneRefresh: annotateLaneRefreshCurrentness(refresh, decision),
    latestLanePacket: annotateLanePacketCurrentness(selectLatestLanePacket(readiness, bundle), decision),
    latestLaneExecutionPlan: annotateLaneCurrentness(plan, decision),
    latestLaneAskBundle: annotateLaneCurrentness(bundle, decision),
    recentLaneHumanApproval: approval,
    approvalCaptureNextSafeCommand: buildApprovalCaptureNextSafeCommand(plan, approval),
    currentLaneDecisionHandoff: buildCurrentLaneDecisionHandoff(decision),
    splitLaneDecision: decision,
    splitLaneReadiness: readiness,
  }
}

export async function readCloseoutProof(newest: NewestReceipt) {
  const chain = await readCloseoutChain(newest)
  const { latestCustomerProofReportReceipt: report, latestCustomerProofSendApproval: approval } = chain
  return {
    ...chain,
    customerProofSendApprovalHandoff: buildCustomerProofSendApprovalHandoff(report),
    customerProofSendReceiptHandoff: buildCustomerProofSendReceiptHandoff(approval),
    parentCloseoutReviewHandoff: buildParentCloseoutReviewHandoff(
      chain.latestLaneCloseoutAudit,
      report,
      approval,
      chain.latestCustomerProofSendReceipt,
    ),
    parentCompletionAuditHandoff: buildParentCompletionAuditHandoff(chain.latestParentCloseoutReview),
  }
}
