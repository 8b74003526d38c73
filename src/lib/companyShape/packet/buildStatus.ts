/**
 * The batch's state: what is fresh, what blocks it, the person's decision, and the safe next command. Each call reads
 * the project's documents, inbox, tasks and receipts again. Nothing is written or run.
 */
import { join, resolve } from 'node:path'
import type { ReviewInboxSource } from '../../../types'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { readProjectReviewInboxItems } from '../../tasks/review/reviewInbox'
import { SOURCE_TASK } from '../batch'
import { artifactsOf, documentFacts, readDocuments } from '../documents'
import { commitsSeenAt } from '../handoffs/standingApproval'
import {
  latestJsonReceipt,
  listRunsFolder,
  type NewestReceipt,
  receiptPrefix,
  recentJsonReceipts,
} from '../receipts/discovery'
import { buildBackendMasterChurn } from '../receipts/preflight'
import {
  summarizeApprovalHandoffReceipt,
  summarizeGateRefreshReceipt,
  summarizePostMergeProofInventoryReceipt,
  summarizeStabilityReceipt,
} from '../receipts/stepSummaries'
import { compactTask, findCompanyShapeSourceTask, loadTaskProjection } from '../sourceTask'
import { SCHEMA } from '../unavailableStatus'
import { buildApprovalFreshness } from './approvalFreshness'
import { buildNextSafeCommand, guardedHumanAsk, topBlockerFromPreflight } from './gate'
import { buildProcessBottleneck, integrationFreshness } from './integration'
import { buildMissionAudit } from './missionAudit'
import { type CloseoutProof, type LaneProof, readCloseoutProof, readLaneProof } from './proof'
import { buildProofAssets } from './proofAssets'
import { splitLaneHumanAsk, splitLaneTopBlocker } from './splitLaneDecision'

/** The whole packet. Pages get it as `CompanyShapeStatus`, in which any field may be missing. */
export type StatusPacket = Awaited<ReturnType<typeof buildCompanyShapeStatus>>

/** If a project has this test, its team hub is known to show what waits for approval. */
const INBOX_SELF_TEST = 'scripts/test-review-inbox-team-hub.ts'
const PREFLIGHTS_FOR_CHURN = 5

/** Rejects if an existing document or inbox item can't be read. Accepts any folder as a project. */
export async function buildCompanyShapeStatus(projectRoot: string, now = Date.now()) {
  const root = resolve(projectRoot)
  const inbox = await readProjectReviewInboxItems(root, 'needs-human')
  const feedbackApproval = inbox.items.find(item => item.sourceTask === SOURCE_TASK) ?? inbox.items[0] ?? null
  const reviewInboxVisible = feedbackApproval !== null && (await pathExistsAsync(join(root, INBOX_SELF_TEST)))
  const task = findCompanyShapeSourceTask(await loadTaskProjection(root), feedbackApproval)
  const documents = await readDocuments(root)
  const facts = documentFacts(documents, reviewInboxVisible)

  const listing = await listRunsFolder(root)
  const newest: NewestReceipt = (kind, isWanted) =>
    latestJsonReceipt(root, receiptPrefix(kind), listing, isWanted)
  const preflights = await recentJsonReceipts(root, receiptPrefix('preflight'), PREFLIGHTS_FOR_CHURN, listing)
  const [preflight = null] = preflights
  const stability = summarizeStabilityReceipt(await newest('stability'), now)
  const approvalHandoff = summarizeApprovalHandoffReceipt(await newest('approval-handoff'))
  const gateRefresh = summarizeGateRefreshReceipt(await newest('gate-refresh'))
  const inventory = summarizePostMergeProofInventoryReceipt(await newest('post-merge-proof-inventory'))

  const churn = buildBackendMasterChurn(preflights)
  const integration = integrationFreshness(documents.integrationReport, preflight)
  const bottleneck = buildProcessBottleneck(task, integration, churn, gateRefresh, facts.splitPlanReady)
  const approval = buildApprovalFreshness(task, preflight, integration, inventory, now)
  const gate = { approval, integration, stability, churn, bottleneck, inventory }
  const gateCommand = buildNextSafeCommand(gate)

  const { postMergeState } = approval
  const closeout = await readCloseoutProof(newest)
  const seenAt = (laneId: string, time: number) => commitsSeenAt(root, laneId, time, listing)
  const lanes = await readLaneProof(newest, task, postMergeState, now, seenAt)
  const readiness = lanes.splitLaneReadiness
  const nextSafeCommand =
    lanes.approvalCaptureNextSafeCommand ?? lanes.splitLaneDecision.nextSafeCommand ?? gateCommand

  const { readinessChecklist, closeChecklist } = facts
  const proofAssets = buildProofAssets(facts, gate, readiness, inbox.items.length)
  const readyForPricedRaise =
    readinessChecklist.length > 0 &&
    readinessChecklist.every(({ done }) => done) &&
    proofAssets.every(({ missing }) => missing.length === 0)

  return {
    schema: SCHEMA,
    generatedAt: new Date(now).toISOString(),
    projectRoot: root,
    verdict: readyForPricedRaise ? 'ready-for-release' : 'not-ready-for-release',
    topBlocker: splitLaneTopBlocker(readiness, topBlockerFromPreflight(gate), postMergeState),
    nextHumanAsk: splitLaneHumanAsk(readiness, guardedHumanAsk(feedbackApproval, gate), postMergeState),
    nextSafeCommand,
    activeTask: compactTask(task),
    missionAudit: buildMissionAudit({
      feedbackApproval,
      reviewInboxVisible,
      nextSafeCommand,
      postMergeState,
      lanes,
      closeout,
    }),
    approvalFreshness: approval,
    postMergeState,
    latestPostMergeProofInventory: inventory,
    feedbackGate: { nextSafeCommand: gateCommand, approvalHandoff, gateRefresh },
    ...inOrderOfTheWork(lanes, closeout),
    backendMasterChurn: churn,
    backendMasterStability: stability,
    processBottleneck: bottleneck,
    integrationFreshness: integration,
    reviewInbox: compactInbox(inbox),
    artifacts: artifactsOf(documents),
    proofAssets,
    readinessChecklist,
    closeChecklist,
    guardrails: [
      'no production deploy without explicit human approval',
      'no feedback resolve/close/delete/archive without second human approval',
      'do not claim customer-facing proof while reports are draft-pending-proof',
      'do not run a priced fundraising process before production/customer proof exists',
    ],
  }
}

/** Ordered for people who read the JSON: a lane's receipts, its approval, the closeout, and last the decision. */
function inOrderOfTheWork(lanes: LaneProof, { latestLaneCloseoutAudit, ...closeout }: CloseoutProof) {
  const { recentLaneHumanApproval, approvalCaptureNextSafeCommand, ...others } = lanes
  const { currentLaneDecisionHandoff, splitLaneDecision, splitLaneReadiness, ...receipts } = others
  return {
    ...receipts,
    latestLaneCloseoutAudit,
    recentLaneHumanApproval,
    approvalCaptureNextSafeCommand,
    ...closeout,
    currentLaneDecisionHandoff,
    splitLaneDecision,
    splitLaneReadiness,
  }
}

const compactInbox = ({ schema, returnedCount, statusCounts, items }: ReviewInboxSource) => ({
  schema,
  returnedCount,
  statusCounts,
  items: items.map(({ id, title, sourceTask, status, path, decisionTypes }) => ({
    id,
    title,
    sourceTask,
    status,
    path,
    decisionTypes,
  })),
})
