/** Grades the standing mission by eight criteria, and names the documents and commands that prove each. */
import type { ReviewInboxItem } from '../../../types'
import { BATCH_PRS, COMPANY_FOLDER, DOCUMENTS } from '../batch'
import { FEEDBACK_LANE_ASK_BUNDLE_COMMAND } from '../commands'
import type { CompanyShapePostMergeState } from '../receipts/preflight'
import type { CloseoutProof, LaneProof } from './proof'
import { INBOX_FEEDS_ALL } from './proofAssets'
import type { CompanyShapeNextSafeCommand } from './safeCommands'
import { readyShare } from './splitLaneDecision'
import { present } from './wording'

interface MissionContext {
  feedbackApproval: ReviewInboxItem | null
  reviewInboxVisible: boolean
  nextSafeCommand: CompanyShapeNextSafeCommand
  postMergeState: CompanyShapePostMergeState
  lanes: LaneProof
  closeout: CloseoutProof
}

/** Entries of its lists may be empty, if their condition doesn't hold. */
interface Criterion {
  id: string
  label: string
  done: boolean
  evidence: unknown[]
  /** Shown only while the criterion isn't met. */
  missing: unknown[]
  artifacts: unknown[]
  commands: unknown[]
}

/** This proof expires within minutes, so it never counts as the main gap. */
const LANE_PROOF = 'current-lane-proof'

export function buildMissionAudit(context: MissionContext) {
  const criteria = [
    strategy,
    decisionSurface,
    laneProof,
    productionProof,
    feedbackClosure,
    customerProof,
    parentCloseout,
    noAuthority,
  ].map(criterionOf => criterionOf(context))
  const items = criteria.map(auditItem)
  const gaps = items.filter(({ missing }) => missing.length > 0)
  const gapText = (gap?: (typeof gaps)[number]) => (gap ? `${gap.id}: ${gap.missing[0]}` : null)
  return {
    schema: 'nuvro.company_shape_mission_audit.v1',
    objective: 'make Nuvro the best through a proof-backed company-shape moat',
    successCriteria: items.map(({ label }) => label),
    status: gaps.length === 0 ? 'complete' : 'in-progress',
    completeCount: items.filter(({ done }) => done).length,
    totalCount: items.length,
    safeToMarkComplete: gaps.length === 0,
    primaryGap: gapText(gaps[0]),
    nextOperatorGap: gapText(gaps[0]),
    durableCompletionGap: gapText(gaps.find(({ id }) => id !== LANE_PROOF)),
    promptToArtifactChecklist: criteria.map(missionChecklistItem),
    items,
  }
}

const auditItem = ({ id, label, done, evidence, missing }: Criterion) => ({
  id,
  label,
  done,
  evidence: present(...evidence),
  missing: done ? [] : present(...missing),
})

function missionChecklistItem(criterion: Criterion) {
  const { id, label, done, evidence, missing } = auditItem(criterion)
  const [artifacts, commands] = [present(...criterion.artifacts), present(...criterion.commands)]
  return { id, requirement: label, satisfied: done, evidence, missing, artifacts, commands }
}

/** A missing receipt is no evidence. */
const proofStatus = (name: string, { status }: { status: string | null }) =>
  status && !status.startsWith('missing-') && `${name} ${status}`

const pathsOf = (...summaries: ({ receiptPath: string | null } | null)[]) =>
  summaries.map(summary => summary?.receiptPath)

const strategy = (): Criterion => ({
  id: 'company-shape-strategy',
  label: 'Company shape thesis is mapped to concrete Nuvro surfaces',
  done: true,
  evidence: [
    'company-shape strategy, fundraise readiness, Review Inbox, Team Hub, and proof-loop artifacts exist',
  ],
  missing: [],
  artifacts: [DOCUMENTS.strategy, DOCUMENTS.fundraise, `${COMPANY_FOLDER}/role-map.md`],
  commands: ['npm run company-shape:status', 'npm run test:company-shape-fundraise'],
})

const decisionSurface = ({ reviewInboxVisible, feedbackApproval }: MissionContext): Criterion => ({
  id: 'human-decision-surface',
  label: 'Human decision packet is visible and receipt-backed',
  done: reviewInboxVisible,
  evidence: [
    reviewInboxVisible && INBOX_FEEDS_ALL,
    feedbackApproval && `active Review Inbox item ${feedbackApproval.id}`,
  ],
  missing: ['active Review Inbox packet visible in CLI, Commander, and Team Hub'],
  artifacts: [
    DOCUMENTS.inboxItem,
    'scripts/review-inbox-items.ts',
    'src/App.tsx',
    'src/components/TeamHubView.tsx',
  ],
  commands: [
    'npm run review-inbox:list -- --status needs-human',
    'npm run test:review-inbox-authority',
    'npm run test:review-inbox-team-hub',
  ],
})

function laneProof({ lanes, postMergeState: { allPrsMerged }, nextSafeCommand }: MissionContext): Criterion {
  const { recommendedLaneId, safeToAskHumanApproval } = lanes.splitLaneDecision
  return {
    id: LANE_PROOF,
    label: 'Current lane-local proof is fresh enough to ask the human',
    done: allPrsMerged || safeToAskHumanApproval,
    evidence: [
      allPrsMerged &&
        'PR batch already merged; lane approval ask is obsolete and superseded by post-merge proof inventory',
      `${readyShare(lanes.splitLaneReadiness)} split lanes ready`,
      recommendedLaneId && `recommended lane ${recommendedLaneId}`,
    ],
    missing: ['fresh split-lane ask bundle and immediate lane packet'],
    artifacts: pathsOf(
      lanes.latestLanePacket,
      lanes.latestLaneAskBundle,
      lanes.latestLaneRefresh,
      lanes.latestLaneExecutionPlan,
    ),
    commands: [
      nextSafeCommand.command,
      FEEDBACK_LANE_ASK_BUNDLE_COMMAND,
      'npm run test:company-shape-status',
    ],
  }
}

function productionProof({ lanes, closeout, postMergeState }: MissionContext): Criterion {
  const [plan, audit] = [lanes.latestLaneExecutionPlan, closeout.latestLaneCloseoutAudit]
  const { allPrsMerged, mergedPrs } = postMergeState
  const hasMergeProof =
    allPrsMerged &&
    mergedPrs.length >= BATCH_PRS.length &&
    mergedPrs.every(pr => pr.number && pr.mergeSha && pr.mergedAt)
  return {
    id: 'production-execution-proof',
    label: 'Approved lane has merge, deploy, live canary, and decision-trace proof',
    done: audit?.safeToCloseParent || audit?.status === 'ready-for-feedback-closure-approval',
    evidence: [
      hasMergeProof &&
        `post-merge inventory has merge proof for PRs #${mergedPrs.map(pr => pr.number).join(', #')}`,
      audit?.status && `lane closeout audit ${audit.status}`,
      audit?.receiptPath,
    ],
    missing: [
      'explicit human approval',
      !hasMergeProof && 'merge receipt',
      'deploy receipt',
      'live canary receipt',
      'filled decision trace receipt',
    ],
    artifacts: [...pathsOf(audit, plan), DOCUMENTS.canaryRunbook, DOCUMENTS.decisionTrace],
    commands: [
      plan?.postProductionExecutionResultCommand,
      plan?.postProductionCloseoutAuditCommand,
      'npm run feedback-batch:lane-closeout-audit -- --execution-plan <approved-plan> --execution-result <result>',
    ],
  }
}

function feedbackClosure({ closeout }: MissionContext): Criterion {
  const { latestFeedbackClosureApproval: approval, latestFeedbackMutationReceipt: mutation } = closeout
  return {
    id: 'feedback-closure-proof',
    label: 'Feedback closure has a second human approval and mutation receipt',
    done: approval.feedbackMutationApproved && mutation.status === 'complete',
    evidence: [
      proofStatus('feedback closure approval', approval),
      proofStatus('feedback mutation receipt', mutation),
    ],
    missing: ['second feedback closure approval receipt', 'feedback mutation evidence receipt'],
    artifacts: pathsOf(approval, mutation),
    commands: [
      closeout.latestLaneCloseoutAudit?.feedbackClosureApprovalHandoff?.nextCommandAfterTaskNote,
      approval.nextLocalMutationReceiptCommand,
    ],
  }
}

function customerProof({ closeout }: MissionContext): Criterion {
  const {
    latestCustomerProofReportReceipt: report,
    latestCustomerProofSendApproval: approval,
    latestCustomerProofSendReceipt: send,
  } = closeout
  return {
    id: 'customer-proof-chain',
    label: 'Customer proof report and send evidence are ready',
    done: report.customerFacingAllowed && approval.customerSendApproved && send.customerFacingSendDocumented,
    evidence: [
      proofStatus('customer proof report', report),
      proofStatus('customer proof send approval', approval),
      proofStatus('customer proof send receipt', send),
    ],
    missing: [
      'customer proof report readiness receipt',
      'customer proof send approval receipt',
      'customer send evidence receipt',
    ],
    artifacts: [
      ...pathsOf(report, approval, send),
      `${COMPANY_FOLDER}/customer-proof-report.md`,
      DOCUMENTS.weeklyReport,
    ],
    commands: [
      closeout.customerProofSendApprovalHandoff.nextCommandAfterTaskNote,
      closeout.customerProofSendReceiptHandoff.command,
    ],
  }
}

function parentCloseout({ closeout }: MissionContext): Criterion {
  const { latestParentCloseoutReview: review, latestParentCompletionAudit: audit } = closeout
  return {
    id: 'parent-closeout-proof',
    label: 'Parent loop has closeout review and completion audit proof',
    done: review.readyForParentClose && audit.readyForHumanCompletionReview,
    evidence: [proofStatus('parent closeout review', review), proofStatus('parent completion audit', audit)],
    missing: ['parent closeout review receipt', 'parent completion audit receipt'],
    artifacts: pathsOf(review, audit),
    commands: [closeout.parentCloseoutReviewHandoff.command, closeout.parentCompletionAuditHandoff.command],
  }
}

const noAuthority = ({ nextSafeCommand: next, lanes, feedbackApproval }: MissionContext): Criterion => ({
  id: 'no-action-authority',
  label: 'Current packet preserves no-action authority until human approval',
  done: [next.externalActionsAllowed, next.safeToAct, lanes.splitLaneDecision.safeToAct].every(
    right => right === false,
  ),
  evidence: [`next safe command ${next.command}`, 'safeToAct=false', 'externalActionsAllowed=false'],
  missing: ['safe command must remain read-only until explicit human approval'],
  artifacts: [...pathsOf(lanes.latestLanePacket, lanes.latestLaneAskBundle), feedbackApproval?.path],
  commands: [next.command, 'npm run company-shape:brief'],
})
