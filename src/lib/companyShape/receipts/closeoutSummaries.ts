/**
 * Summaries of the receipts that follow production, from the lane's closeout audit to the parent's completion audit.
 * The project's own scripts write these receipts. The handoffs compare them with each other.
 */
import type { Fields } from '../../base/json/fields'
import { SOURCE_TASK } from '../batch'
import {
  buildCustomerProofSendApprovalHandoff,
  buildFeedbackClosureApprovalHandoff,
} from '../handoffs/closeoutHandoffs'
import type { NewestReceipt } from './discovery'
import {
  at,
  blankSummary,
  detail,
  entries,
  flag,
  flags,
  list,
  lists,
  nested,
  RECEIPT_HEAD,
  summarizer,
  text,
  texts,
  values,
  verdicts,
} from './summaryFields'

/** How this receipt has checked the one before it. */
const check = nested({
  ...texts('receiptPath', 'status'),
  ...verdicts('valid', 'complete', 'approved'),
  blockers: list,
})

const APPROVAL_CHECKS = {
  approvalScope: nested({
    ...flags('captured', 'sourceCaptured', 'refCaptured'),
    expectedApprovalText: text,
    missing: list,
  }),
  approvalReference: nested({ valid: flag, ...texts('ref', 'type', 'blocker') }),
}

const LANE_CLOSEOUT_AUDIT = {
  ...RECEIPT_HEAD,
  ...texts('status', 'laneId'),
  ...flags(
    'externalActionsAllowed',
    'safeToAct',
    'mutatesFeedback',
    'safeToCloseParent',
    'humanApprovalRequired',
  ),
  nextHumanGate: text,
  executionPlanApproved: at('executionPlan.approved', flag),
  executionResultComplete: at('executionResult.complete', flag),
  feedbackApprovalComplete: at('feedbackApproval.complete', flag),
  feedbackMutationComplete: at('feedbackMutation.complete', flag),
  executionPlan: check,
  executionResult: check,
  feedbackApproval: check,
  feedbackMutation: check,
  feedbackClosureApprovalHandoff: (_: unknown, audit: Fields) => buildFeedbackClosureApprovalHandoff(audit),
  blockers: list,
}

const FEEDBACK_CLOSURE_APPROVAL = {
  ...RECEIPT_HEAD,
  ...texts('status', 'laneId', 'approvalSource', 'approvalRef', 'approvalText', 'closeoutAuditReceipt'),
  ...flags('feedbackMutationApproved', 'safeToAct', 'safeToMutateFeedback'),
  ...flags('externalActionsAllowed', 'mutatesFeedback'),
  ...texts('nextCloseoutAuditCommand', 'nextLocalMutationReceiptCommand'),
  closeoutAudit: check,
  ...APPROVAL_CHECKS,
  blockers: list,
}

const FEEDBACK_MUTATION = {
  ...RECEIPT_HEAD,
  ...texts('status', 'laneId', 'feedbackApprovalReceipt', 'approvalRef'),
  ...lists('feedbackIds', 'evidenceReceipts', 'beforeQueueReceipts', 'afterQueueReceipts'),
  mutationEvidence: entries({
    ...texts('receiptPath', 'laneId', 'approvalRef', 'approvalReceipt'),
    feedbackIds: list,
    status: text,
    ...values('mutatesFeedback', 'mutationPerformedByThisScript'),
    dryRun: flag,
    ...texts('beforeQueueReceipt', 'afterQueueReceipt'),
  }),
  ...flags('mutatesFeedback', 'mutationPerformedByThisScript', 'safeToAct', 'externalActionsAllowed'),
  nextCloseoutAuditCommand: text,
  blockers: list,
}

const CUSTOMER_PROOF_REPORT = {
  ...RECEIPT_HEAD,
  ...texts('status', 'reportPath', 'laneId', 'laneCloseoutAuditReceipt'),
  ...flags('customerFacingAllowed', 'humanSendApprovalRequired', 'sendsCustomerMessage'),
  ...flags('safeToAct', 'externalActionsAllowed'),
  nextHumanGate: text,
  customerProofSendApprovalHandoff: detail((_, report) => buildCustomerProofSendApprovalHandoff(report)),
  closeoutAudit: check,
  report: nested({ ...texts('status', 'audience', 'period'), blockers: list }),
  blockers: list,
}

const CUSTOMER_PROOF_SEND_APPROVAL = {
  ...RECEIPT_HEAD,
  ...texts('status', 'laneId', 'reportPath', 'customerProofReportReceipt', 'laneCloseoutAuditReceipt'),
  ...texts('approvalSource', 'approvalRef', 'approvalText'),
  ...flags(
    'customerSendApproved',
    'customerFacingAllowed',
    'sendsCustomerMessage',
    'sendPerformedByThisScript',
  ),
  ...flags('safeToAct', 'safeToSendCustomerProof', 'externalActionsAllowed'),
  nextLocalSendReceiptCommand: text,
  reportReceipt: check,
  ...APPROVAL_CHECKS,
  blockers: list,
}

const CUSTOMER_PROOF_SEND = {
  ...RECEIPT_HEAD,
  ...texts('status', 'laneId', 'reportPath', 'customerProofSendApprovalReceipt', 'approvalRef'),
  ...lists('evidenceReceipts', 'channels', 'audiences', 'recipients'),
  sendEvidence: entries({
    ...texts('receiptPath', 'laneId', 'approvalRef', 'approvalReceipt', 'reportPath'),
    ...texts('status', 'channel', 'audience'),
    recipients: list,
    ...values('sendsCustomerMessage', 'sendPerformedByThisScript'),
    dryRun: flag,
  }),
  ...flags('customerFacingSendDocumented', 'customerFacingAllowed', 'sendsCustomerMessage'),
  ...flags('sendPerformedByThisScript', 'safeToAct', 'externalActionsAllowed'),
  blockers: list,
}

const PARENT_CLOSEOUT_REVIEW = {
  ...RECEIPT_HEAD,
  ...texts('status', 'laneId', 'reportPath'),
  ...flags('readyForParentClose', 'marksTaskComplete'),
  ...texts('closeoutAuditReceipt', 'customerProofReportReceipt', 'customerProofSendApprovalReceipt'),
  ...texts('customerProofSendReceipt', 'approvalRef'),
  ...flags('mutatesFeedback', 'sendsCustomerMessage', 'safeToAct', 'externalActionsAllowed'),
  inputs: nested({
    closeoutAudit: check,
    customerProofReport: check,
    customerProofSendApproval: check,
    customerProofSend: check,
    consistency: nested({ valid: flag, ...texts('laneId', 'reportPath'), blockers: list }),
  }),
  nextHumanReview: text,
  blockers: list,
}

const PARENT_COMPLETION_AUDIT = {
  ...RECEIPT_HEAD,
  ...texts('status', 'taskId', 'laneId', 'parentCloseoutReviewReceipt'),
  ...flags('readyForHumanCompletionReview', 'marksTaskComplete', 'safeToAct', 'externalActionsAllowed'),
  ...flags('mutatesFeedback', 'sendsCustomerMessage'),
  reviewChecklist: entries({ id: text, ok: flag, evidence: text }),
  nextHumanReview: text,
  blockers: list,
}

/** Without a receipt, only the closeout audit is null; the others get a status that says so. */
export async function readCloseoutChain(newest: NewestReceipt) {
  async function read<Shape extends Parameters<typeof summarizer>[0]>(
    kind: string,
    shape: Shape,
    known?: Fields,
  ) {
    const name = kind.replace(/-receipt$/, '').replaceAll('-', ' ')
    const missing = { status: `missing-${kind}`, blockers: [`${name} receipt is missing`], ...known }
    return summarizer(shape)(await newest(kind)) ?? blankSummary(shape, missing)
  }
  const report = await read('customer-proof-report-receipt', CUSTOMER_PROOF_REPORT, {
    humanSendApprovalRequired: true,
  })
  return {
    latestLaneCloseoutAudit: summarizer(LANE_CLOSEOUT_AUDIT)(await newest('lane-closeout-audit')),
    latestFeedbackClosureApproval: await read('feedback-closure-approval', FEEDBACK_CLOSURE_APPROVAL),
    latestFeedbackMutationReceipt: await read('feedback-mutation-receipt', FEEDBACK_MUTATION),
    latestCustomerProofReportReceipt: report.receiptPath
      ? report
      : { ...report, customerProofSendApprovalHandoff: buildCustomerProofSendApprovalHandoff(report) },
    latestCustomerProofSendApproval: await read('customer-proof-send-approval', CUSTOMER_PROOF_SEND_APPROVAL),
    latestCustomerProofSendReceipt: await read('customer-proof-send-receipt', CUSTOMER_PROOF_SEND),
    latestParentCloseoutReview: await read('parent-closeout-review', PARENT_CLOSEOUT_REVIEW),
    latestParentCompletionAudit: await read('parent-completion-audit', PARENT_COMPLETION_AUDIT, {
      taskId: SOURCE_TASK,
    }),
  }
}
