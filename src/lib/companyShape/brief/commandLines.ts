/** The brief's commands, for a person to paste. If one isn't due yet, its line says what it waits for. */
import { recordOf } from '../../base/json/fields'
import { buildLaneHumanHoldHandoff, buildLaneHumanStopHandoff } from '../handoffs/laneHandoffs'
import { suppressedUntilApproved } from '../handoffs/postProduction'
import { type BriefPacket, stateValue } from './values'

export function productionLines(packet: BriefPacket): string[] {
  const {
    latestLaneAskBundle: bundle,
    latestLaneExecutionPlan: plan,
    latestLaneCloseoutAudit: audit,
  } = packet
  const source = [bundle, plan].find(summary => summary?.currentAskable) ?? bundle
  const afterProduction = (command: `postProduction${'ExecutionResult' | 'CloseoutAudit'}Command`) =>
    source?.[command] || plan?.[command] || suppressedUntilApproved(plan?.status)

  const closure = audit?.feedbackClosureApprovalHandoff
  const closeoutNotReady = `suppressed until lane closeout audit is ready-for-feedback-closure-approval; current status ${stateValue(audit?.status)}`
  const send = packet.customerProofSendApprovalHandoff
  const sendReceipt =
    packet.customerProofSendReceiptHandoff?.command ||
    packet.latestCustomerProofSendApproval?.nextLocalSendReceiptCommand

  return [
    `Execution result command: ${afterProduction('postProductionExecutionResultCommand')}`,
    `Closeout audit command: ${afterProduction('postProductionCloseoutAuditCommand')}`,
    `Feedback closure approval note command: ${closure?.approvalNoteCommand || closeoutNotReady}`,
    `Feedback closure approval command: ${closure?.nextCommandAfterTaskNote || closeoutNotReady}`,
    `Customer proof send approval note command: ${stateValue(send?.approvalNoteCommand)}`,
    `Customer proof send approval command: ${stateValue(send?.nextCommandAfterTaskNote)}`,
    `Customer proof send receipt command: ${stateValue(sendReceipt)}`,
  ]
}

/** Holding and stopping are always possible. How to approve is shown only while a lane may be asked about. */
export function decisionLines(packet: BriefPacket): string[] {
  const { splitLaneDecision: decision, currentLaneDecisionHandoff: current } = packet
  const { latestLaneAskBundle: bundle, latestLaneExecutionPlan: plan } = packet
  const isReady = decision?.state === 'ready-for-human-decision' && decision.safeToAskHumanApproval
  const suppressed = `suppressed until decision is ready; run ${stateValue(packet.nextSafeCommand?.command)}`
  const ifReady = (label: string, value: unknown) => `${label}: ${isReady ? stateValue(value) : suppressed}`

  const decided = isReady ? (current ?? bundle) : null
  const lane = isReady ? decided?.laneId || packet.latestLanePacket?.laneId || plan?.laneId : null
  const approve = recordOf(decided?.humanApprovalHandoff)
  const hold = { ...buildLaneHumanHoldHandoff(lane), ...decided?.humanHoldHandoff }
  const stop = { ...buildLaneHumanStopHandoff(lane), ...decided?.humanStopHandoff }
  const source = bundle?.approvalSource || plan?.approvalSource
  const ref = bundle?.approvalRef || plan?.approvalRef

  return [
    ifReady('Approval text', decided?.approvalText),
    ifReady(
      'Approval source',
      source ? `human source required; latest ${source}` : notCaptured('--approval-source human'),
    ),
    ifReady(
      'Approval ref',
      ref
        ? `task/review-inbox ref required; latest ${ref}`
        : notCaptured('--approval-ref latest-human-approval'),
    ),
    ifReady('Approval note command', approve.approvalNoteCommand),
    ifReady('Approval ref template', approve.approvalRefTemplate),
    ifReady('Approval ref expiry', expiry('approval', approve.approvalRefResolverMaxAgeMinutes)),
    `Hold note command: ${hold.holdNoteCommand}`,
    `Hold receipt command: ${hold.decisionReceiptCommand}`,
    `Hold ref expiry: ${expiry('hold', hold.decisionRefResolverMaxAgeMinutes)}`,
    `Stop note command: ${stop.stopNoteCommand}`,
    `Stop receipt command: ${stop.decisionReceiptCommand}`,
    `Stop ref expiry: ${expiry('stop', stop.decisionRefResolverMaxAgeMinutes)}`,
    ifReady('After approval command', decided?.nextCommandAfterApproval),
    ifReady('After task-note command', approve.nextCommandAfterTaskNote),
    ifReady(
      'Record approval command',
      bundle?.recordReviewInboxApprovalCommand ||
        plan?.recordReviewInboxApprovalCommand ||
        'created only after an approval-captured lane execution-plan receipt',
    ),
    `After hold command: ${hold.nextCommandAfterHold}`,
  ]
}

const notCaptured = (option: string) => `not captured yet; use ${option} after the exact Human approval note`

const expiry = (decision: string, minutes: unknown) =>
  `latest-human-${decision} must be used within ${stateValue(minutes)} minutes of the exact Human ${decision} note`
