/**
 * Summaries of a lane's execution plan and of the ask bundle that wrote it. Their handoffs are rebuilt from the lane,
 * so that an old receipt shows the current words.
 */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import {
  buildLaneHumanApprovalHandoff,
  buildLaneHumanHoldHandoff,
  buildLaneHumanStopHandoff,
} from '../handoffs/laneHandoffs'
import { postProductionFields } from '../handoffs/postProduction'
import { CHILD_RECEIPT, CHILD_RUN } from './stepSummaries'
import {
  at,
  entries,
  flag,
  flags,
  list,
  nested,
  RECEIPT_HEAD,
  record,
  summarize,
  text,
  texts,
} from './summaryFields'

export type CompanyShapeLaneExecutionPlanSummary = ReturnType<typeof summarizeLaneExecutionPlanReceipt>
export type CompanyShapeLaneAskBundleSummary = ReturnType<typeof summarizeLaneAskBundleReceipt>

const LANE_APPROVAL = {
  ...RECEIPT_HEAD,
  ...texts('status', 'laneId'),
  ...flags('externalActionsAllowed', 'humanApprovalRequired', 'safeToAskHumanApproval', 'approvalCaptured'),
  ...texts('approvalSource', 'approvalRef'),
}

const count = (field: unknown) => listOf(field).length

const PLAN_DETAILS = {
  blockers: list,
  approvedCommits: list,
  lanePacket: nested({
    ...texts('receiptPath', 'generatedAt', 'status', 'sourceReadinessState'),
    ...texts('latestLaneIntegrationReceipt', 'targetBackendMasterSha'),
  }),
  receiptSkeleton: nested({
    approval: record,
    mergeCount: at('merge', count),
    canaryCount: at('canaries', count),
    decisionTraceCount: at('decisionTraces', count),
  }),
}

const BUNDLE = {
  ...LANE_APPROVAL,
  ...texts('humanAsk', 'refreshReceipt', 'lanePacketReceipt', 'laneExecutionPlanReceipt'),
  recordReviewInboxApprovalCommand: text,
  safeToAct: flag,
  blockers: list,
  steps: entries({ ...CHILD_RUN, state: text, ...CHILD_RECEIPT }),
}

export function summarizeLaneExecutionPlanReceipt(receipt: Fields | null) {
  if (!receipt) return null
  const plan = summarize(LANE_APPROVAL, receipt)
  const handoff = buildLaneHumanApprovalHandoff(plan.laneId)
  return {
    ...plan,
    approvalText: text(receipt.approvalText) ?? handoff?.approvalText ?? null,
    humanApprovalHandoff: handoff,
    nextCommandAfterApproval: handoff?.nextCommandAfterTaskNote ?? text(receipt.nextCommandAfterApproval),
    safeToAct: flag(receipt.safeToAct),
    ...summarize(texts('requiredJustInTimeCommand', 'recordReviewInboxApprovalCommand'), receipt),
    ...postProductionFields(receipt, plan.receiptPath),
    ...summarize(PLAN_DETAILS, receipt),
  }
}

export function summarizeLaneAskBundleReceipt(receipt: Fields | null) {
  if (!receipt) return null
  const bundle = summarize(BUNDLE, receipt)
  const approval = buildLaneHumanApprovalHandoff(bundle.laneId)
  const recorded = record(receipt.humanApprovalHandoff)
  const humanApprovalHandoff: Fields | null = approval ? { ...recorded, ...approval } : recorded
  return {
    ...bundle,
    approvalText: text(receipt.approvalText) ?? approval?.approvalText ?? null,
    ...postProductionFields(receipt, bundle.laneExecutionPlanReceipt),
    humanApprovalHandoff,
    humanHoldHandoff: { ...recordOf(receipt.humanHoldHandoff), ...buildLaneHumanHoldHandoff(bundle.laneId) },
    humanStopHandoff: { ...recordOf(receipt.humanStopHandoff), ...buildLaneHumanStopHandoff(bundle.laneId) },
    nextCommandAfterApproval:
      text(humanApprovalHandoff?.nextCommandAfterTaskNote) ?? text(receipt.nextCommandAfterApproval),
  }
}
