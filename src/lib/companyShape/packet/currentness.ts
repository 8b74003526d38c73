/**
 * Marks whether a lane's receipt still agrees with the current decision, and if not, why and what to run. No times are
 * compared here: the decision carries the freshness.
 */
import { FEEDBACK_LANE_ASK_BUNDLE_COMMAND, lanePacketCommand } from '../commands'
import type { CompanyShapeLaneAskBundleSummary } from '../receipts/planSummaries'
import type { CompanyShapeSplitLaneDecision as Decision } from './splitLaneDecision'
import type { CompanyShapeSplitLaneReadiness } from './splitLaneReadiness'

const NO_ASKABLE_LANE = 'latest lane ask bundle did not select an askable lane'

/** Marks an ask bundle or an execution plan. */
export const annotateLaneCurrentness = <Summary extends { laneId: string | null }>(
  summary: Summary | null,
  decision: Decision,
) => summary && { ...summary, ...currentness(decision, summary.laneId === decision.recommendedLaneId) }

/** Marks a refresh of any lanes. */
export const annotateLaneRefreshCurrentness = <
  Summary extends { status: string | null; safeToAskHumanApproval: boolean },
>(
  refresh: Summary | null,
  decision: Decision,
) =>
  refresh && {
    ...refresh,
    ...currentness(decision, refresh.status === 'ready-for-human-decision' && refresh.safeToAskHumanApproval),
  }

/** Even a current packet has a command, which should run again just before the person is asked. */
export function annotateLanePacketCurrentness(
  packet: ReturnType<typeof selectLatestLanePacket>,
  decision: Decision,
) {
  if (!packet) return null
  const agrees = packet.laneId === decision.recommendedLaneId && packet.safeToAskHumanApproval
  return { ...packet, ...currentness(decision, agrees, packet.laneId && lanePacketCommand(packet.laneId)) }
}

/** The packet of the recommended lane, else of the ask bundle's lane, else the newest. */
export function selectLatestLanePacket(
  { lanes, recommendedLaneId }: CompanyShapeSplitLaneReadiness,
  bundle: CompanyShapeLaneAskBundleSummary,
) {
  const laneOf = (id?: string | null) => lanes.find(({ laneId }) => laneId === id)
  const chosen = laneOf(recommendedLaneId) ?? laneOf(bundle?.laneId)
  if (chosen) return chosen
  const timeOf = (lane: { generatedAt: string | null }) => Date.parse(lane.generatedAt ?? '') || 0
  const [newest] = lanes.filter(lane => lane.receiptPath).sort((a, b) => timeOf(b) - timeOf(a))
  if (!bundle) return newest ?? null

  // The bundle chose no lane, so an older packet must not look like its choice.
  return {
    laneId: null,
    ...(newest && { staleReceiptLaneId: newest.laneId }),
    title: null,
    status: 'hold-for-refresh',
    receiptPath: newest?.receiptPath ?? null,
    generatedAt: (newest ?? bundle).generatedAt,
    ...(newest && {
      preflightFreshness: newest.preflightFreshness,
      latestLaneIntegrationReceipt: newest.latestLaneIntegrationReceipt,
      targetBackendMasterSha: newest.targetBackendMasterSha,
    }),
    safeToAskHumanApproval: false,
    safeToAct: false,
    blockers: [NO_ASKABLE_LANE, ...(newest?.blockers ?? [])],
  }
}

function currentness(decision: Decision, agrees: boolean, commandWhenCurrent: string | null = null) {
  const isCurrent = decision.safeToAskHumanApproval && agrees
  const {
    reason = `current split-lane decision is ${decision.state}`,
    command = FEEDBACK_LANE_ASK_BUNDLE_COMMAND,
  } = decision.nextSafeCommand ?? {}
  return {
    currentDecisionState: decision.state,
    currentAskable: isCurrent,
    currentWithSplitLaneDecision: isCurrent,
    currentDecisionBlocker: isCurrent ? null : reason,
    currentRefreshCommand: isCurrent ? commandWhenCurrent : command,
  }
}
