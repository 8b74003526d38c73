/** The brief's line for each receipt of the chain, from the lane's packet to the parent's completion audit. */
import { listOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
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

  /** `word` says what the receipt's deciding `flag` stands for. */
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
    closeoutInputLine(audit),
    proof('feedback closure approval', closure, 'approved', 'feedbackMutationApproved'),
    `Feedback approval closeout input: ${receiptCheck('closeout', recordOf(closure).closeoutAudit)}`,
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
    `Parent closeout inputs: ${parentInputLine(recordOf(review).inputs)}`,
    ...parentHandoffLines('closeout review', packet.parentCloseoutReviewHandoff),
    proof('parent completion audit', completion, 'ready', 'readyForHumanCompletionReview'),
    `Parent completion checks: ${completionChecksLine(recordOf(completion).reviewChecklist)}`,
    ...parentHandoffLines('completion audit', packet.parentCompletionAuditHandoff),
  ]
}

const closeoutInputLine = (audit: BriefPacket['latestLaneCloseoutAudit']) =>
  line(
    'Closeout inputs',
    receiptCheck('plan', audit?.executionPlan),
    receiptCheck('result', audit?.executionResult),
    receiptCheck('feedback approval', audit?.feedbackApproval),
    receiptCheck('mutation', audit?.feedbackMutation),
  )

const parentInputLine = (inputs: unknown) =>
  isRecord(inputs)
    ? [
        receiptCheck('closeout', inputs.closeoutAudit),
        receiptCheck('report', inputs.customerProofReport),
        receiptCheck('send approval', inputs.customerProofSendApproval),
        receiptCheck('send receipt', inputs.customerProofSend),
        receiptCheck('consistency', inputs.consistency),
      ].join('; ')
    : 'missing parent closeout review receipt'

const completionChecksLine = (checklist: unknown) =>
  listOf(checklist)
    .slice(0, 3)
    .map(recordOf)
    .map(({ id, ok }) => `${id || 'check'}=${outcome(ok)}`)
    .join('; ') || 'missing parent completion audit receipt'

function parentHandoffLines(step: string, handoff?: { command: string | null; blockers: string[] }) {
  const blockers = stateValue(handoff?.blockers.join('; '))
  const suppressed = `suppressed until parent ${step} prerequisites are ready; blockers ${blockers}`
  return [`Parent ${step} command: ${handoff?.command || suppressed}`, `Parent ${step} blockers: ${blockers}`]
}

/** The strongest verdict that the check holds speaks for it. */
function receiptCheck(label: string, check: unknown) {
  if (!isRecord(check)) return `${label}=missing`
  const verdict = [check.approved, check.complete, check.valid].find(each => typeof each === 'boolean')
  const [blocker] = listOf(check.blockers)
  return `${label}=${verdict === undefined ? stateValue(check.status) : outcome(verdict)}${blocker ? ` (${blocker})` : ''}`
}

const outcome = (hasPassed: unknown) => (hasPassed ? 'pass' : 'blocked')
