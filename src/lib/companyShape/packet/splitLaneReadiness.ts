/**
 * The lanes about which a person may be asked now. A lane's packet is judged when it is read, not when it was written.
 */
import { type Fields, recordOf } from '../../base/json/fields'
import { NO_AUTHORITY, PREFLIGHT_READY_MIN_REMAINING_SECONDS } from '../batch'
import { FEEDBACK_LANE_SEQUENCE, SPLIT_PLAN_PATH } from '../lanes'
import type { NewestReceipt } from '../receipts/discovery'
import { type CompanyShapePreflightFreshness, summarizePreflightFreshness } from '../receipts/preflight'
import { list, record, text, value } from '../receipts/summaryFields'
import { present } from './wording'

export type CompanyShapeSplitLaneReadiness = Awaited<ReturnType<typeof buildSplitLaneReadiness>>

/** The optional fields come from the packet. */
export type CompanyShapeLanePacketSummary = {
  laneId: string
  title: string | null
  status: 'ready-for-human-decision' | 'hold-for-refresh' | 'missing-lane-packet'
  sourceReadinessState?: string | null
  receiptPath: string | null
  generatedAt: string | null
  approvalAsk?: string | null
  approvalEffect?: Fields | null
  prs?: unknown[]
  feedbackIds?: unknown[]
  canaries?: unknown[]
  rollback?: unknown
  safeToAskHumanApproval: boolean
  safeToAct: false
  preflightFreshness?: CompanyShapePreflightFreshness
  lanePrsReady?: boolean
  integrationCurrent?: boolean
  latestLaneIntegrationReceipt?: string | null
  targetBackendMasterSha?: string | null
  blockers: string[]
}

export async function buildSplitLaneReadiness(newest: NewestReceipt, now: number) {
  const lanes = await Promise.all(
    FEEDBACK_LANE_SEQUENCE.map(async id =>
      summarizeSplitLanePacket(id, await newest(`lane-packet-${id}`), now),
    ),
  )
  const ready = lanes.filter(lane => lane.safeToAskHumanApproval)
  const share = ready.length === lanes.length ? 'all' : 'some'
  return {
    schema: 'nuvro.feedback_batch_split_lane_readiness.v1',
    splitPlanPath: SPLIT_PLAN_PATH,
    status: ready.length > 0 ? `${share}-lanes-ready-for-human-decision` : 'hold-for-refresh',
    readyCount: ready.length,
    totalCount: lanes.length,
    recommendedLaneId: ready[0]?.laneId ?? null,
    recommendedAsk: ready[0]?.approvalAsk ?? null,
    ...NO_AUTHORITY,
    lanes,
    ...summarizeSplitLaneBlockers(lanes),
    guardrails: [
      'split-lane readiness only',
      'does not merge PRs',
      'does not dispatch deploy workflows',
      'does not run live canaries',
      'does not resolve, close, delete, archive, or notify feedback',
      'feedback mutation remains a separate later human approval',
    ],
  }
}

function summarizeSplitLanePacket(
  laneId: string,
  packet: Fields | null,
  now: number,
): CompanyShapeLanePacketSummary {
  if (!packet)
    return {
      laneId,
      title: null,
      status: 'missing-lane-packet',
      receiptPath: null,
      generatedAt: null,
      safeToAskHumanApproval: false,
      safeToAct: false,
      blockers: ['missing lane packet receipt'],
    }
  const [lane, readiness, freshness] = [
    recordOf(packet.lane),
    recordOf(packet.readiness),
    recordOf(packet.freshness),
  ]
  const integration = recordOf(freshness.laneIntegration)
  const generatedAt = recordOf(freshness.preflightFreshness).generatedAt || packet.generatedAt
  const preflightFreshness = summarizePreflightFreshness({ generatedAt }, now)
  const lanePrsReady = Boolean(readiness.lanePrsReady)
  const integrationCurrent = Boolean(integration.currentWithLatestPreflight)
  const blockers = present(
    preflightBlocker(preflightFreshness),
    !lanePrsReady && 'lane PR state is not clean/mergeable',
    !integrationCurrent && 'lane local integration proof is not current',
  )
  const isReady = blockers.length === 0 && readiness.state === 'ready-for-human-decision'
  return {
    laneId,
    title: text(lane.title),
    status: isReady ? 'ready-for-human-decision' : 'hold-for-refresh',
    sourceReadinessState: text(readiness.state),
    receiptPath: text(packet.receiptPath),
    generatedAt: text(packet.generatedAt),
    approvalAsk: text(packet.approvalAsk),
    approvalEffect: record(packet.approvalEffect),
    prs: list(lane.prs),
    feedbackIds: list(lane.feedbackIds),
    canaries: list(lane.canaries),
    rollback: value(lane.rollback),
    safeToAskHumanApproval: isReady,
    safeToAct: false,
    preflightFreshness,
    lanePrsReady,
    integrationCurrent,
    latestLaneIntegrationReceipt:
      text(integration.receiptPath) ?? text(recordOf(packet.source).latestLaneIntegrationReceipt),
    targetBackendMasterSha: text(integration.targetBackendMasterSha),
    blockers,
  }
}

function preflightBlocker({ isFresh, remainingSeconds }: CompanyShapePreflightFreshness): string | null {
  if (!isFresh) return 'lane preflight receipt is not fresh'
  if (remainingSeconds > PREFLIGHT_READY_MIN_REMAINING_SECONDS) return null
  return `lane preflight receipt expires in ${remainingSeconds} seconds; refresh before asking`
}

function summarizeSplitLaneBlockers(lanes: CompanyShapeLanePacketSummary[]) {
  const blockerDetails = lanes.flatMap(({ laneId, blockers: [blocker] }) =>
    blocker ? { laneId, blocker } : [],
  )
  const texts = blockerDetails.slice(0, 3).map(({ laneId, blocker }) => `${laneId}: ${blocker}`)
  return { blockerSummary: texts.join('; ') || 'none', blockerDetails }
}
