/**
 * Summaries of the steps that refresh the batch's proof. They repeat what was recorded, except for the stability's age.
 */
import { type Fields, finiteNumber } from '../../base/json/fields'
import { lifetimeOf } from './preflight'
import {
  at,
  entries,
  flag,
  flags,
  inBlock,
  list,
  lists,
  nested,
  RECEIPT_HEAD,
  record,
  records,
  summarizer,
  text,
  texts,
  value,
  values,
  verdict,
} from './summaryFields'

export type CompanyShapeStabilitySummary = ReturnType<typeof summarizeStabilityReceipt>
export type CompanyShapePostMergeProofInventorySummary = ReturnType<
  typeof summarizePostMergeProofInventoryReceipt
>

export const STABILITY_VALID_FOR_SECONDS = 60

/** A child run; its `status` is the exit status. */
export const CHILD_RUN = { label: text, status: value, ok: flag }
/** Whether the parent found the child's receipt at the reported path. */
export const CHILD_RECEIPT = { receiptPath: text, receiptFileVerified: flag, receiptFileBlockers: list }

export function summarizeStabilityReceipt(receipt: Fields | null, now = Date.now()) {
  if (!receipt) return null
  const validForSeconds = finiteNumber(receipt.validForSeconds) || STABILITY_VALID_FOR_SECONDS
  const { ageSeconds, isFresh } = lifetimeOf(receipt.generatedAt, validForSeconds, now)
  return {
    status: isFresh ? text(receipt.status) : 'expired',
    generatedAt: text(receipt.generatedAt),
    receiptPath: text(receipt.receiptPath),
    validForSeconds,
    ageSeconds,
    isFresh,
    readyToRefreshIntegration: isFresh && flag(receipt.readyToRefreshIntegration),
    latestSampleSha: text(receipt.latestSampleSha),
    latestPreflightSha: text(receipt.latestPreflightSha),
    stableLiveSamples: flag(receipt.stableLiveSamples),
    matchesLatestPreflight: verdict(receipt.matchesLatestPreflight),
    blockers: isFresh ? list(receipt.blockers) : ['stability receipt expired; rerun stability probe'],
  }
}

export const summarizeApprovalHandoffReceipt = summarizer({
  ...RECEIPT_HEAD,
  state: text,
  ...flags('externalActionsAllowed', 'humanApprovalRequired'),
  ...inBlock('approvalFreshness', {
    ...flags('safeToAskHumanApproval', 'statusSafeToAskHumanApproval', 'safeToAct'),
    blockerKind: text,
    preflightFreshness: nested({
      ...texts('status', 'generatedAt'),
      ...values('ageSeconds', 'validForSeconds', 'remainingSeconds'),
      expiresAt: text,
      isFresh: flag,
    }),
  }),
  integrationFreshness: nested({
    status: text,
    needsRefresh: flag,
    ...texts('integrationBaseSha', 'latestPreflightBackendMasterSha'),
  }),
  latestPreflightReceipt: at('approvalFreshness.latestPreflight.receiptPath', text),
  nextHumanAsk: text,
})

export const summarizePostMergeProofInventoryReceipt = summarizer({
  ...RECEIPT_HEAD,
  status: text,
  ...flags('externalActionsAllowed', 'safeToAct', 'mutatesFeedback', 'sendsCustomerMessage'),
  backendHeadConsistency: record,
  backendCi: nested({
    ...texts('repo', 'branch', 'source', 'status'),
    ...records('latestCiRun', 'latestCheckRun', 'compileJob', 'deployGateJob'),
    ...records('billingBlocker', 'githubActions', 'manualProofPath'),
    ...lists('deployWorkflowCandidates', 'blockers', 'warnings'),
  }),
  proofInventory: record,
  blockers: list,
})

export const summarizeGateRefreshReceipt = summarizer({
  ...RECEIPT_HEAD,
  status: text,
  ...flags('externalActionsAllowed', 'humanApprovalRequired', 'requireReady'),
  ...inBlock('latest', {
    ...flags('safeToAskHumanApproval', 'safeToAct'),
    ...texts('topBlocker', 'handoffState', 'preflightReceipt', 'stabilityReceipt', 'handoffReceipt'),
  }),
  steps: entries({ ...CHILD_RUN, state: text, preflightClean: value, ...CHILD_RECEIPT, blockers: list }),
})

export const summarizeLaneRefreshReceipt = summarizer({
  ...RECEIPT_HEAD,
  status: text,
  ...flags('externalActionsAllowed', 'humanApprovalRequired', 'safeToAskHumanApproval', 'safeToAct'),
  ...texts('targetBackendMasterSha', 'postGateTargetBackendMasterSha', 'latestPreflightReceipt'),
  ...values('readyLaneCount', 'totalLaneCount'),
  ...lists('lanesRequested', 'blockers'),
  nextSafeCommand: record,
  steps: entries({ ...CHILD_RUN, statusText: text, ...CHILD_RECEIPT }),
  laneIntegrations: entries({
    laneId: text,
    status: at('integrationStatus', text),
    commandStatus: at('status', value),
    ...CHILD_RECEIPT,
    ...texts('targetBackendMasterSha', 'fetchedBackendMasterSha'),
    currentWithLatestPreflight: flag,
    conflictFiles: list,
    safeToAct: flag,
    blockers: list,
  }),
  lanePackets: entries({
    ...texts('laneId', 'readinessState'),
    ...flags('safeToAskHumanApproval', 'safeToAct'),
    ...CHILD_RECEIPT,
    blockers: list,
  }),
})
