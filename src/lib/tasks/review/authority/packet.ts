/** What the authority lines read of the company-shape status packet. Any of it may be missing. */
import type { CompanyShapeStatus, ReviewInboxItem } from '../../../../types'
import { SOURCE_TASK } from '../../../companyShape/batch'

type Some<Fields> = Partial<Fields> | null

export type Freshness = Some<{ status: string; remainingSeconds: number; expiresAt: string }>
export type Check = Some<{
  approved: boolean | null
  complete: boolean | null
  valid: boolean | null
  status: string
}>

type Command = Some<{ command: string }>
type Rights = { safeToAskHumanApproval: boolean; safeToAct: boolean; externalActionsAllowed: boolean }
type LaneReceipt = { laneId: string; receiptPath: string; safeToAct: boolean; approvalCaptured: boolean }
type Handoffs = {
  humanApprovalHandoff: Some<{
    approvalNoteCommand: string
    approvalRefResolver: string
    approvalRefResolverMaxAgeMinutes: number
  }>
  humanHoldHandoff: Some<{ holdNoteCommand: string }>
}

export type Packet = Partial<{
  nextHumanAsk: string | null
  nextSafeCommand: Command
  splitLaneDecision: Some<
    Rights & {
      state: string
      scope: string
      recommendedLaneId: string
      preflightFreshness: Freshness
      nextSafeCommand: Command
      fullBatchAuthority: string
    }
  >
  splitLaneReadiness: Some<{
    readyCount: number
    totalCount: number
    lanes: Some<{ laneId: string; preflightFreshness: Freshness; blockers: string[] }>[]
  }>
  latestLaneAskBundle: Some<
    LaneReceipt &
      Rights &
      Handoffs & {
        humanAsk: string
        approvalText: string
        currentAskable: boolean
        currentDecisionState: string
        currentRefreshCommand: string
      }
  >
  latestLaneExecutionPlan: Some<LaneReceipt>
  latestLaneCloseoutAudit: Some<{
    safeToCloseParent: boolean
    executionPlan: Check
    executionResult: Check
    feedbackApproval: Check
    feedbackMutation: Check
  }>
  integrationFreshness: Some<{ status: string; needsRefresh: boolean }>
  missionAudit: Some<{
    promptToArtifactChecklist: Some<{
      id: string
      satisfied: boolean
      missing: string[]
      artifacts: string[]
      commands: string[]
    }>[]
  }>
  currentLaneDecisionHandoff: Some<Handoffs>
}>

export type AuthorityLine = (
  item: Pick<ReviewInboxItem, 'sourceTask'>,
  status: CompanyShapeStatus | null | undefined,
) => string

/** The line is empty without a packet, and for items of other tasks. */
export const forTrackedTask =
  (lineOf: (packet: Packet) => string): AuthorityLine =>
  (item, status) =>
    status && !status.error && item.sourceTask === SOURCE_TASK ? lineOf(status as Packet) : ''

export const isApprovalReady = ({ splitLaneDecision: decision }: Packet): boolean =>
  decision?.state === 'ready-for-human-decision' && decision.safeToAskHumanApproval === true

/** The lane that the decision is about, else the first. */
export function freshnessLane(packet: Packet) {
  const laneId =
    packet.splitLaneDecision?.recommendedLaneId ||
    packet.latestLaneAskBundle?.laneId ||
    packet.latestLaneExecutionPlan?.laneId
  const lanes = packet.splitLaneReadiness?.lanes ?? []
  return lanes.find(lane => laneId && lane?.laneId === laneId) ?? lanes[0]
}
