/** The template of the proof that an approved lane must deliver. Its texts say what later receipts must fill in. */
import type { Lane } from '../../lanes'

const AFTER_MERGE = 'required after approved merge'
const AFTER_DEPLOY = 'required after approved deploy'

export const buildReceiptSkeleton = (laneId: string, lane: Lane, lanePacketReceipt: string | null) => ({
  approval: {
    approvedLaneId: laneId,
    approvedPrs: lane.prs,
    approvalText: 'required',
    approvedBy: 'human',
    approvedAt: 'ISO-8601 timestamp',
    lanePacketReceipt: lanePacketReceipt ?? 'required',
    aggregateLaneRefreshReceipt: 'required',
    companyShapeBriefGeneratedAt: 'required',
  },
  merge: lane.prs.map(pr => ({
    laneId,
    pr,
    title: 'required from fresh preflight',
    headSha: 'required from fresh preflight',
    mergeSha: AFTER_MERGE,
    mergedAt: AFTER_MERGE,
    operator: 'human-approved operator',
  })),
  deploy: {
    laneId,
    workflow: 'CI',
    runId: AFTER_DEPLOY,
    runUrl: AFTER_DEPLOY,
    branch: 'master',
    deployInput: true,
    publicSurfaceSmokeArtifact: 'required',
    prodEvidenceBundleArtifact: 'required',
  },
  canaries: lane.canaries.map(expected => ({
    laneId,
    feedbackIds: lane.feedbackIds,
    expected,
    commandOrEndpoint: AFTER_DEPLOY,
    statusCodeOrExit: 'required',
    responseExcerpt: 'required',
    pass: 'required',
    residualRisk: 'required',
  })),
  decisionTraces: lane.traces.map(trace => ({
    trace,
    mergeSha: 'required',
    deployRunUrl: 'required',
    liveCanaryReceipt: 'required',
    residualRisk: 'required',
    rollback: lane.rollback,
  })),
})
