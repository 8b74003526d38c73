/** Reads the lanes' collected proof: up to a person's approval, and after production. */
import type { Fields } from '../../base/json/fields'
import {
  buildCustomerProofSendApprovalHandoff,
  buildCustomerProofSendReceiptHandoff,
  buildParentCloseoutReviewHandoff,
  buildParentCompletionAuditHandoff,
} from '../handoffs/closeoutHandoffs'
import {
  findRecentLaneHumanApproval,
  type RecentLaneApproval,
  reconcileLaneExecutionPlanReceipt,
  withdrawEndedApproval,
} from '../handoffs/laneApproval'
import { changedSince, commitsNow, type LaneCommit } from '../handoffs/standingApproval'
import { readCloseoutChain } from '../receipts/closeoutSummaries'
import type { NewestReceipt } from '../receipts/discovery'
import { summarizeLaneAskBundleReceipt, summarizeLaneExecutionPlanReceipt } from '../receipts/planSummaries'
import type { CompanyShapePostMergeState } from '../receipts/preflight'
import { summarizeLaneRefreshReceipt } from '../receipts/stepSummaries'
import { notesOf } from '../sourceTask'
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
  seenAt: (laneId: string, time: number) => Promise<LaneCommit[] | null>,
) {
  /** Null if the lane's commits have changed since the person saw them. */
  async function recentApproval(task: Fields | null, laneId: string | null): Promise<RecentLaneApproval> {
    const found = findRecentLaneHumanApproval(task, laneId, now)
    if (!found) return null
    const seen = await seenAt(found.laneId, Date.parse(found.createdAt))
    return changedSince(seen, await commitsNow(newest, found.laneId)).length > 0 ? null : found
  }

  const refresh = summarizeLaneRefreshReceipt(await newest('refresh-lanes'))
  const claimedBundle = summarizeLaneAskBundleReceipt(await newest('lane-ask-bundle'))
  const claimedPlan = summarizeLaneExecutionPlanReceipt(await newest('lane-execution-plan'))
  // A later bundle that only holds doesn't cancel a captured approval.
  const capturing = claimedPlan?.approvalCaptured
    ? await newest('lane-ask-bundle', ({ approvalCaptured }) => approvalCaptured === true)
    : null
  const linkedPlan = reconcileLaneExecutionPlanReceipt(
    claimedPlan,
    summarizeLaneAskBundleReceipt(capturing) ?? claimedBundle,
  )
  const commits = claimedPlan?.laneId ? await commitsNow(newest, claimedPlan.laneId) : []
  const withdrawn = <Summary extends NonNullable<typeof claimedPlan | typeof claimedBundle>>(
    summary: Summary,
  ) => withdrawEndedApproval(summary, claimedPlan, notesOf(task), commits)
  const plan = linkedPlan && withdrawn(linkedPlan)
  const bundle = claimedBundle && withdrawn(claimedBundle)
  const readiness = await buildSplitLaneReadiness(newest, now)
  const decision = buildSplitLaneDecision(readiness, postMerge)
  const approval = await recentApproval(task, decision.recommendedLaneId)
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
