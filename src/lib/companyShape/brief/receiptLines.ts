/** The brief's line for each receipt of the chain, from the lane's packet to the parent's completion audit. */
import { recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { checkLine, closeoutChecks, completionChecks, parentInputChecks } from '../checkLines'
import { type BriefPacket, freshnessLine, line, receiptStatus, relPath, stateValue, truth } from './values'

interface Summary {
  status: string | null
  receiptPath: string | null
  laneId?: string | null
}

interface LaneSummary extends Summary {
  currentAskable: boolean
  currentDecisionState: string
  currentRefreshCommand: string | null
}

export function laneLines(packet: BriefPacket, projectRoot: string): string[] {
  const {
    splitLaneReadiness: readiness,
    latestLanePacket,
    latestLaneAskBundle,
    latestLaneExecutionPlan,
  } = packet
  const lane = (summary?: Summary | null) => `lane ${stateValue(summary?.laneId)}`

  function laneReceipt(name: string, summary?: LaneSummary | null, ...details: string[]) {
    const otherwise = summary?.currentAskable ? 'not needed while current' : packet.nextSafeCommand?.command
    return line(
      `Latest lane ${name}`,
      stateValue(summary?.status),
      `current ${truth(summary?.currentAskable)}`,
      `decision ${stateValue(summary?.currentDecisionState)}`,
      `refresh ${stateValue(summary?.currentRefreshCommand || otherwise)}`,
      ...details,
      `receipt ${relPath(projectRoot, summary?.receiptPath)}`,
    )
  }

  return [
    line(
      'Split lanes',
      `${stateValue(readiness?.readyCount)}/${stateValue(readiness?.totalCount)} ready`,
      `recommended ${packet.splitLaneDecision?.recommendedLaneId || readiness?.recommendedLaneId || 'none'}`,
    ),
    `Split-lane blockers: ${readiness?.blockerSummary || 'none'}`,
    laneReceipt(
      'packet',
      latestLanePacket,
      lane(latestLanePacket),
      `preflight ${freshnessLine(latestLanePacket?.preflightFreshness)}`,
    ),
    laneReceipt('ask bundle', latestLaneAskBundle, lane(latestLaneAskBundle)),
    laneReceipt('refresh', packet.latestLaneRefresh),
    laneReceipt('execution plan', latestLaneExecutionPlan, lane(latestLaneExecutionPlan)),
  ]
}

export function closeoutLines(packet: BriefPacket, projectRoot: string): string[] {
  const { latestLaneCloseoutAudit: audit, latestFeedbackClosureApproval: closure } = packet
  const { latestParentCloseoutReview: review, latestParentCompletionAudit: completion } = packet
  const { inputs } = recordOf(review)

  /** `word` names the meaning of the receipt's deciding `flag`. */
  const proof = <Of extends Summary>(name: string, summary: Of | undefined, word: string, flag: keyof Of) =>
    line(
      `Latest ${name}`,
      receiptStatus(summary, `missing-${name.replaceAll(' ', '-')}`),
      `lane ${summary?.laneId || 'none'}`,
      `${word} ${truth(summary?.[flag])}`,
      `receipt ${relPath(projectRoot, summary?.receiptPath)}`,
    )

  return [
    line(
      'Latest lane closeout audit',
      stateValue(audit?.status),
      `lane ${stateValue(audit?.laneId)}`,
      `closeable ${truth(audit?.safeToCloseParent)}`,
      `receipt ${relPath(projectRoot, audit?.receiptPath)}`,
    ),
    `Closeout inputs: ${closeoutChecks(audit)}`,
    proof('feedback closure approval', closure, 'approved', 'feedbackMutationApproved'),
    `Feedback approval closeout input: ${checkLine('closeout', recordOf(closure).closeoutAudit)}`,
    proof('feedback mutation receipt', packet.latestFeedbackMutationReceipt, 'mutates', 'mutatesFeedback'),
    proof(
      'customer proof report receipt',
      packet.latestCustomerProofReportReceipt,
      'send allowed',
      'customerFacingAllowed',
    ),
    proof(
      'customer proof send approval',
      packet.latestCustomerProofSendApproval,
      'approved',
      'customerSendApproved',
    ),
    proof(
      'customer proof send receipt',
      packet.latestCustomerProofSendReceipt,
      'documented',
      'customerFacingSendDocumented',
    ),
    proof('parent closeout review', review, 'ready', 'readyForParentClose'),
    `Parent closeout inputs: ${isRecord(inputs) ? parentInputChecks(inputs) : 'missing parent closeout review receipt'}`,
    ...parentHandoffLines('closeout review', packet.parentCloseoutReviewHandoff),
    proof('parent completion audit', completion, 'ready', 'readyForHumanCompletionReview'),
    `Parent completion checks: ${completionChecks(recordOf(completion).reviewChecklist) || 'missing parent completion audit receipt'}`,
    ...parentHandoffLines('completion audit', packet.parentCompletionAuditHandoff),
  ]
}

function parentHandoffLines(step: string, handoff?: { command: string | null; blockers: string[] }) {
  const blockers = stateValue(handoff?.blockers.join('; '))
  const suppressed = `suppressed until parent ${step} prerequisites are ready; blockers ${blockers}`
  return [`Parent ${step} command: ${handoff?.command || suppressed}`, `Parent ${step} blockers: ${blockers}`]
}
