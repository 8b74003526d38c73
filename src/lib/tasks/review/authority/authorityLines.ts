/**
 * An item of the inbox is written once; what is allowed right now follows from the newest receipts. These three lines
 * restate the status packet beside the item. They grant nothing. Pure, for pages too.
 */
import {
  checkStatus,
  formatHumanRunway,
  formatPreflightFreshness,
  lineOf,
  pairs,
  receiptLabel,
  stripFence,
} from './lineParts'
import { forTrackedTask, freshnessLane, isApprovalReady, type Packet } from './packet'

const SHORT_STATES: Record<string, string> = {
  'ready-for-human-decision': 'ready',
  'hold-for-refresh': 'hold',
}

export const buildReviewInboxCurrentAuthority = forTrackedTask(packet => {
  const { splitLaneDecision: decision, latestLaneAskBundle: bundle, latestLaneExecutionPlan: plan } = packet
  const askable = decision ? isApprovalReady(packet) : bundle?.safeToAskHumanApproval === true
  const { readyCount, totalCount } = packet.splitLaneReadiness ?? {}
  const isCounted = typeof readyCount === 'number' && typeof totalCount === 'number'
  const lane = freshnessLane(packet)
  return lineOf(
    decision?.recommendedLaneId || (askable && (bundle?.laneId || plan?.laneId)) || 'none',
    isCounted ? `${readyCount}/${totalCount} lanes` : 'lanes unknown',
    pairs({
      state: decision?.state || 'unknown',
      askable,
      safeToAct: (decision ? [decision] : [bundle, plan]).some(part => part?.safeToAct === true),
    }),
    formatDownstreamProof(packet),
    pairs({
      laneBlocker: askable ? '' : lane?.blockers?.find(Boolean),
      next: decision?.nextSafeCommand?.command,
      askBundleCurrent: bundle?.currentAskable,
      askBundleDecision: bundle?.currentDecisionState,
      askBundleRefresh: bundle?.currentRefreshCommand,
      fullBatch: decision?.fullBatchAuthority,
      fullBatchIntegration: packet.integrationFreshness?.status,
      fullBatchNeedsRefresh: packet.integrationFreshness?.needsRefresh,
    }),
    formatMissionChecklist(packet),
    pairs({
      approvalCaptured: Boolean(bundle?.approvalCaptured || plan?.approvalCaptured),
      receipt: receiptLabel(bundle?.receiptPath || plan?.receiptPath),
    }),
    formatPreflightFreshness(lane?.preflightFreshness),
  )
})

export const buildReviewInboxCurrentHumanAsk = forTrackedTask(packet => {
  const {
    splitLaneDecision: decision,
    latestLaneAskBundle: bundle,
    currentLaneDecisionHandoff: handoff,
  } = packet
  const isReady = isApprovalReady(packet)
  const state = decision?.state || 'unknown'
  const lane = decision?.recommendedLaneId || (isReady ? bundle?.laneId : '')
  const ask = isReady ? bundle?.humanAsk || packet.nextHumanAsk : packet.nextHumanAsk || bundle?.humanAsk
  const approval = bundle?.humanApprovalHandoff
  const maxAge = approval?.approvalRefResolverMaxAgeMinutes
  return pairs({
    decision: SHORT_STATES[state] ?? state,
    scope: decision?.scope,
    lane,
    safeToAct: decision?.safeToAct === true || bundle?.safeToAct === true,
    externalActionsAllowed:
      decision?.externalActionsAllowed === true || bundle?.externalActionsAllowed === true,
    runway: formatHumanRunway(
      decision?.preflightFreshness ?? freshnessLane(packet)?.preflightFreshness,
      state,
    ),
    fullBatch: decision?.fullBatchAuthority && 'blocked',
    ask: isReady && lane ? `approve ${lane} only or hold` : 'hold and refresh proof',
    ...(isReady && {
      decisionWrite: 'human-only',
      approvalCapture: bundle?.approvalCaptured ? 'captured' : 'notCaptured',
      approvalRef: `${approval?.approvalRefResolver || 'latest-human-approval'}${maxAge ? `<${maxAge}m` : ''}`,
      approvalText: stripFence(bundle?.approvalText),
    }),
    exactAsk: stripFence(ask || 'Hold until the next safe command refreshes proof.'),
    next: decision?.nextSafeCommand?.command || packet.nextSafeCommand?.command,
    ...(isReady && {
      approvalNote: handoff?.humanApprovalHandoff?.approvalNoteCommand || approval?.approvalNoteCommand,
      holdNote: handoff?.humanHoldHandoff?.holdNoteCommand || bundle?.humanHoldHandoff?.holdNoteCommand,
    }),
  })
})

export const buildReviewInboxMissionChecklist = forTrackedTask(formatMissionChecklist)

/** The first entry that is still open, else the first. */
function formatMissionChecklist({ missionAudit }: Packet): string {
  const checklist = missionAudit?.promptToArtifactChecklist ?? []
  const entry = checklist.find(entry => entry?.satisfied !== true) ?? checklist[0]
  if (!entry?.id) return ''
  const artifact = entry.artifacts?.find(Boolean)
  return pairs({
    mission: entry.id,
    missionMissing: entry.missing?.find(Boolean),
    missionArtifact: artifact && receiptLabel(artifact),
    missionCommand: entry.commands?.find(Boolean),
  })
}

function formatDownstreamProof({ latestLaneCloseoutAudit: audit }: Packet): string {
  if (!audit) return ''
  return pairs({
    closeout: audit.safeToCloseParent ? 'ready' : 'blocked',
    plan: checkStatus(audit.executionPlan),
    result: checkStatus(audit.executionResult),
    feedback: checkStatus(audit.feedbackApproval),
    mutation: checkStatus(audit.feedbackMutation),
  })
}
