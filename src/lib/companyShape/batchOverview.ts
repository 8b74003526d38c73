/** A summary of the status packet, short enough for the hub. Pages may import this. */
import type { CompanyShapeStatus } from '../../types'
import { type Fields, listOf, recordOf, textOf } from '../base/json/fields'
import { SEPARATELY_BLOCKED } from './packet/wording'

/**
 * Every folder gets a packet, and an empty one says to hold. That matters only if the project has files of the batch.
 */
export const hasBatch = (status?: CompanyShapeStatus | null): status is CompanyShapeStatus =>
  Boolean(
    status?.artifacts?.some(({ exists }) => exists) ||
      status?.approvalFreshness?.latestPreflight ||
      status?.latestLanePacket,
  )

export function batchOverview(status: CompanyShapeStatus) {
  const isMerged = status.postMergeState?.allPrsMerged === true
  // After the merge, no lane needs a decision.
  const lanes = listOf(isMerged ? [] : status.splitLaneReadiness?.lanes).map(laneOverview)
  const readyCount = lanes.filter(({ isReady }) => isReady).length
  return {
    progress: isMerged ? 'Merged' : `${readyCount} of ${lanes.length} lanes ready`,
    ...((!isMerged && decisionOnLane(status)) || stateOfBatch(status, isMerged)),
    lanes,
    next: { label: textOf(status.nextSafeCommand?.label), command: textOf(status.nextSafeCommand?.command) },
  }
}

interface Decision {
  headline: string
  detail: string
  /** The person's possible answers, as commands. */
  answers: { label: string; command: string }[]
}

/** Null unless the person may be asked about a lane, or has one to carry out. */
function decisionOnLane(status: CompanyShapeStatus): Decision | null {
  const { currentLaneDecisionHandoff: handoff, latestLaneExecutionPlan: plan } = status
  // An approval is valid longer than the lane's proof, which is fresh only for minutes.
  const laneId = textOf((handoff ?? plan)?.laneId)
  if (plan?.approvalCaptured && plan.laneId === laneId)
    return {
      headline: `${laneId} is approved.`,
      detail: 'Its merge, deploy and live canary are now yours to run.',
      answers: [],
    }
  if (!handoff) return null
  if (status.recentLaneHumanApproval)
    return {
      headline: `You approved ${laneId}.`,
      detail: 'Record it with the next command, within ten minutes of your note.',
      answers: [],
    }
  const commands = {
    Approve: recordOf(handoff.humanApprovalHandoff).approvalNoteCommand,
    Hold: recordOf(handoff.humanHoldHandoff).holdNoteCommand,
    Stop: recordOf(handoff.humanStopHandoff).stopNoteCommand,
  }
  return {
    headline: textOf(handoff.humanAsk),
    detail: "To answer, copy a command and run it in the project's folder:",
    answers: Object.entries(commands).map(([label, command]) => ({ label, command: textOf(command) })),
  }
}

function stateOfBatch({ approvalFreshness, topBlocker }: CompanyShapeStatus, isMerged: boolean): Decision {
  const open = approvalFreshness?.safeToAskHumanApproval
    ? 'The whole batch waits for your decision.'
    : 'Nothing can be decided yet.'
  const blocker = textOf(topBlocker).split(SEPARATELY_BLOCKED).at(-1)!
  return {
    headline: isMerged ? 'All pull requests are merged.' : open,
    detail: blocker.replace(/^./, first => first.toUpperCase()),
    answers: [],
  }
}

function laneOverview(given: unknown) {
  const lane = recordOf(given)
  const isReady = lane.safeToAskHumanApproval === true
  const blockers = listOf(lane.blockers).join('; ')
  return { id: textOf(lane.laneId), isReady, state: isReady ? 'Ready' : whatHolds(lane, blockers), blockers }
}

/** Names an old proof last, as a refresh repairs only that. */
function whatHolds(lane: Fields, blockers: string): string {
  if (!lane.receiptPath) return 'No proof yet'
  if (!lane.lanePrsReady) return 'Pull request not clean'
  if (!lane.integrationCurrent) return 'Not integrated'
  return blockers ? 'Proof too old' : 'Held'
}
