/**
 * The gates that follow production, each with what opens it and the command that records it. Instead of a command, a
 * closed gate shows why it is closed.
 */
import { type Fields, textOf } from '../../base/json/fields'
import { unique } from '../../base/lists'
import { SOURCE_TASK } from '../batch'
import { approvalOptions, quoteWhereNeeded, stepCommand, taskNoteCommand } from '../commands'
import { text } from '../receipts/summaryFields'
import { APPROVAL_REF_TEMPLATE, approvalResolver } from './laneHandoffs'

const LATEST_HUMAN_FEEDBACK_CLOSURE_APPROVAL_REF = 'latest-human-feedback-closure-approval'
const LATEST_HUMAN_CUSTOMER_PROOF_SEND_APPROVAL_REF = 'latest-human-customer-proof-send-approval'

const CHANGES_NOTHING = {
  safeToAct: false,
  externalActionsAllowed: false,
  mutatesFeedback: false,
  sendsCustomerMessage: false,
}

export function buildFeedbackClosureApprovalHandoff(audit: Fields) {
  const [laneId, path] = [text(audit.laneId), text(audit.receiptPath)]
  if (!laneId || !path) return null
  const awaited = 'ready-for-feedback-closure-approval'
  const isReady = audit.status === awaited
  const approvalText = `Approve feedback mutation for ${laneId} only.`
  const approvalNoteText = `Human feedback closure approval: ${approvalText}`
  return {
    sourceTask: SOURCE_TASK,
    approvalText,
    approvalNoteText,
    closeoutAuditReceipt: path,
    isReadyForFeedbackClosureApproval: isReady,
    ...noteGate(isReady, {
      approvalText,
      approvalNoteText,
      resolver: LATEST_HUMAN_FEEDBACK_CLOSURE_APPROVAL_REF,
      step: ['feedback-closure-approval', `--closeout-audit ${quoteWhereNeeded(path)}`],
      awaited,
      suppressed: suppressedUntil(`lane closeout audit is ${awaited}`, audit, 'unknown'),
      guardrail: isReady
        ? 'Only a recent exact human feedback closure approval note can authorize the local approval receipt; it still does not mutate feedback.'
        : 'Feedback closure approval is not askable until production execution proof makes the lane closeout audit ready for feedback-closure approval.',
    }),
  }
}

/** Takes a receipt or its summary. A missing flag is `false` only in the summary. */
export function buildCustomerProofSendApprovalHandoff(report: Fields) {
  const [laneId, path] = [text(report.laneId), text(report.receiptPath)]
  const awaited = 'ready-for-human-send-approval'
  const isReady =
    Boolean(laneId && path) &&
    report.status === awaited &&
    report.humanSendApprovalRequired !== false &&
    report.customerFacingAllowed === false &&
    claimsNoAuthority(report)
  const approvalText = `Approve customer proof report send for ${laneId} only.`
  const approvalNoteText = `Human customer proof send approval: ${approvalText}`
  return {
    sourceTask: SOURCE_TASK,
    approvalText: laneId && approvalText,
    approvalNoteText: laneId && approvalNoteText,
    customerProofReportReceipt: path,
    isReadyForCustomerProofSendApproval: isReady,
    ...noteGate(isReady, {
      approvalText,
      approvalNoteText,
      resolver: LATEST_HUMAN_CUSTOMER_PROOF_SEND_APPROVAL_REF,
      step: ['customer-proof-send-approval', receiptOption('--report-receipt', report)],
      awaited,
      suppressed: suppressedUntil(
        `customer proof report receipt is ${awaited}`,
        report,
        'missing-customer-proof-report-receipt',
      ),
      guardrail: isReady
        ? 'Only a recent exact human customer proof send approval note can authorize the local approval receipt; it still does not send customer-facing copy.'
        : 'Customer proof send approval is not askable until the customer proof report receipt is ready for human send approval.',
    }),
  }
}

export function buildCustomerProofSendReceiptHandoff(approval: Fields) {
  const path = text(approval.receiptPath)
  const isReady =
    path !== null &&
    approval.status === 'approved' &&
    approval.customerSendApproved === true &&
    claimsNoAuthority(approval)
  const suppressed = suppressedUntil(
    'customer proof send approval receipt is approved',
    approval,
    'missing-customer-proof-send-approval',
  )
  const command =
    text(approval.nextLocalSendReceiptCommand) ??
    stepCommand(
      'customer-proof-send-receipt',
      receiptOption('--send-approval', approval),
      '--send-evidence <customer-send-evidence-receipt>',
    )
  return {
    command: isReady ? command : suppressed,
    expectedStatus: isReady ? 'complete' : 'suppressed-until-customer-send-approval-approved',
    readyToRecord: isReady,
    laneId: text(approval.laneId),
    customerProofSendApprovalReceipt: path,
    requiredInputs: [
      'approved customer proof send approval receipt',
      'separately approved customer send evidence receipt',
    ],
    blockers: isReady ? [] : [suppressed],
    ...CHANGES_NOTHING,
  }
}

export function buildParentCloseoutReviewHandoff(
  audit: Fields | null,
  report: Fields,
  approval: Fields,
  send: Fields,
) {
  const inputs = [
    {
      receipt: audit ?? {},
      option: '--closeout-audit',
      name: 'ready parent-close lane audit receipt',
      subject: 'lane closeout audit',
      awaited: 'ready-for-parent-close',
    },
    {
      receipt: report,
      option: '--report-receipt',
      name: 'customer proof report receipt',
      awaited: 'ready-for-human-send-approval',
    },
    {
      receipt: approval,
      option: '--send-approval',
      name: 'customer proof send approval receipt',
      awaited: 'approved',
    },
    { receipt: send, option: '--send-receipt', name: 'customer proof send receipt', awaited: 'complete' },
  ]
  const lanes = distinct('laneId', audit, report, approval, send)
  const mismatches: [string[], string][] = [
    [lanes, `lanes: ${lanes.join(', ')}`],
    [distinct('reportPath', report, approval, send), 'customer report paths'],
    [distinct('approvalRef', approval, send), 'customer send approval refs'],
  ]
  const blockers = [
    ...inputs.flatMap(({ receipt, name, subject = name, awaited }) => {
      if (!receipt.receiptPath) return `${name} is missing`
      return receipt.status === awaited ? [] : `${subject} is not ${awaited}`
    }),
    ...mismatches.flatMap(([found, what]) =>
      found.length > 1 ? `parent closeout review inputs have mismatched ${what}` : [],
    ),
  ]
  const isReady = blockers.length === 0
  const options = inputs.map(({ option, receipt }) => receiptOption(option, receipt))
  return {
    command: isReady ? stepCommand('parent-closeout-review', ...options) : null,
    expectedStatus: 'ready-for-human-parent-close',
    readyToReview: isReady,
    laneId: lanes.length === 1 ? lanes[0]! : null,
    requiredInputs: inputs.map(({ name }) => name),
    blockers,
    ...CHANGES_NOTHING,
    marksTaskComplete: false,
  }
}

export function buildParentCompletionAuditHandoff(review: Fields) {
  const faults = review.receiptPath
    ? [
        review.status !== 'ready-for-human-parent-close' && 'is not ready-for-human-parent-close',
        review.readyForParentClose !== true && 'is not marked readyForParentClose',
        review.marksTaskComplete !== false && 'must preserve marksTaskComplete=false',
      ]
    : ['receipt is missing']
  const blockers = faults.filter(Boolean).map(fault => `parent closeout review ${fault}`)
  const isReady = blockers.length === 0
  return {
    command: isReady
      ? stepCommand('parent-completion-audit', receiptOption('--parent-review', review))
      : null,
    expectedStatus: 'ready-for-human-completion-review',
    readyToAudit: isReady,
    laneId: text(review.laneId),
    requiredInputs: ['ready parent closeout review receipt', `current ${SOURCE_TASK} task truth`],
    blockers,
    ...CHANGES_NOTHING,
    marksTaskComplete: false,
  }
}

interface NoteGate {
  approvalText: string
  approvalNoteText: string
  resolver: string
  /** The step that captures the note, and its option for the receipt before. */
  step: [name: string, option: string]
  /** The status of that receipt that opens the gate. */
  awaited: string
  suppressed: string
  guardrail: string
}

/** A gate that opens with an exact note from the person. */
function noteGate(isReady: boolean, gate: NoteGate) {
  const whenReady = (command: string) => (isReady ? command : gate.suppressed)
  return {
    approvalNoteCommand: whenReady(taskNoteCommand(gate.approvalNoteText)),
    approvalRefTemplate: whenReady(APPROVAL_REF_TEMPLATE),
    ...approvalResolver(gate.resolver),
    nextCommandAfterTaskNote: whenReady(
      stepCommand(...gate.step, approvalOptions(gate.approvalText, gate.resolver)),
    ),
    expectedStatus: isReady ? 'approved' : `suppressed-until-${gate.awaited}`,
    guardrail: gate.guardrail,
    blockers: isReady ? [] : [gate.suppressed],
  }
}

const suppressedUntil = (condition: string, receipt: Fields, withoutStatus: string) =>
  `suppressed until ${condition}; current status ${text(receipt.status) ?? withoutStatus}`

const claimsNoAuthority = (receipt: Fields) =>
  receipt.safeToAct === false && receipt.externalActionsAllowed === false

const receiptOption = (option: string, receipt: Fields) =>
  `${option} ${quoteWhereNeeded(textOf(receipt.receiptPath))}`

const distinct = (field: string, ...receipts: (Fields | null)[]) =>
  unique(receipts.map(receipt => text(receipt?.[field])))
