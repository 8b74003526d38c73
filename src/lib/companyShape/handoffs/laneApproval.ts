/**
 * Whether a person has approved a lane: by a fresh note that isn't captured yet, or by a plan that claims to have
 * captured one.
 */
import { type Fields, finiteNumber, trimmedTextOf } from '../../base/json/fields'
import { LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS, SOURCE_TASK } from '../batch'
import type {
  CompanyShapeLaneAskBundleSummary,
  CompanyShapeLaneExecutionPlanSummary,
} from '../receipts/planSummaries'
import { notesOf } from '../sourceTask'
import { LATEST_HUMAN_APPROVAL_REF, laneApprovalNoteText, laneApprovalText } from './laneHandoffs'
import { isApprovedPlan, postProductionFields } from './postProduction'
import {
  changedBlocker,
  changedSince,
  commitsIn,
  type LaneCommit,
  voidedBlocker,
  voidingNote,
} from './standingApproval'

export type RecentLaneApproval = ReturnType<typeof findRecentLaneHumanApproval>

export const HUMAN_SOURCE = /^(human|review-inbox-human)$/i
/** A resolver's name isn't enough: it must have been resolved to a note or an item. */
export const RESOLVED_REFERENCE = /^(task:TRQ-\d+:v\d+|review-inbox:[a-z\d-]+)$/i
const SOURCE_REFERENCE = new RegExp(`^task:${SOURCE_TASK}:v(\\d+)$`, 'i')

/** Only the last exact note counts: if it is too old or has no time, no earlier one is tried. */
export function findRecentLaneHumanApproval(task: Fields | null, laneId: string | null, now = Date.now()) {
  if (!laneId) return null
  const approvalNoteText = laneApprovalNoteText(laneId)
  const notes = notesOf(task)
  const note = notes.findLast(({ content }) => trimmedTextOf(content) === approvalNoteText)
  const time = note && noteTime(note)
  if (!note || !time || now - time > LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS) return null
  if (voidingNote(notes, laneId, note)) return null
  return {
    sourceTask: SOURCE_TASK,
    laneId,
    approvalText: laneApprovalText(laneId),
    approvalNoteText,
    approvalRef: LATEST_HUMAN_APPROVAL_REF,
    messageVersion: note.version ?? null,
    actor: note.actor ?? null,
    createdAt: new Date(time).toISOString(),
    ageMs: Math.max(0, now - time),
    maxAgeMs: LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS,
    freshness: 'fresh',
  }
}

/**
 * In milliseconds; small numbers are read as seconds. Null for a date in words and for a number beyond the calendar.
 */
function noteTime(note: Fields): number | null {
  const written = finiteNumber(note.created_at ?? note.createdAt ?? note.timestamp) ?? 0
  const time = new Date(written < 1e12 ? written * 1000 : written).getTime()
  return time > 0 ? time : null
}

/** A captured approval counts only if the newest ask bundle with one names exactly this plan. */
export function reconcileLaneExecutionPlanReceipt(
  plan: CompanyShapeLaneExecutionPlanSummary,
  bundle: CompanyShapeLaneAskBundleSummary,
) {
  if (!plan || !isApprovedPlan(plan)) return plan
  const isHuman = [plan, bundle].every(side => HUMAN_SOURCE.test(side?.approvalSource ?? ''))
  const isReferenced = [plan, bundle].every(side => RESOLVED_REFERENCE.test(side?.approvalRef ?? ''))
  const isNamed = plan.receiptPath !== null && bundle?.laneExecutionPlanReceipt === plan.receiptPath
  if (bundle?.approvalCaptured && isHuman && isReferenced && isNamed)
    return { ...plan, approvalLinkedToLatestAskBundle: true, unlinkedApprovalCaptured: false }

  const doubts = [
    'execution-plan receipt is not linked from the latest approval-captured lane ask bundle',
    ...(isHuman ? [] : ['receipt is missing explicit human approval source']),
    ...(isReferenced ? [] : ['receipt is missing approval reference']),
  ]
  return {
    ...plan,
    status: 'needs-human-approval',
    approvalCaptured: false,
    approvalLinkedToLatestAskBundle: false,
    unlinkedApprovalCaptured: true,
    blockers: [
      ...plan.blockers,
      ...doubts.map(doubt => `approval-captured ${doubt}; treat as non-authoritative`),
    ],
  }
}

/**
 * Removes from a plan or an ask bundle what an approval had allowed, once that has ended. `commits` are those in the
 * lane's newest packet.
 */
export function withdrawEndedApproval<
  Summary extends NonNullable<CompanyShapeLaneExecutionPlanSummary | CompanyShapeLaneAskBundleSummary>,
>(
  summary: Summary,
  plan: CompanyShapeLaneExecutionPlanSummary,
  notes: Fields[],
  commits: LaneCommit[],
): Summary {
  const end = plan?.laneId && summary.approvalCaptured && endOfApproval(plan, plan.laneId, notes, commits)
  if (!end) return summary
  const withdrawn = { status: 'needs-human-approval', approvalCaptured: false }
  return {
    ...summary,
    ...withdrawn,
    ...postProductionFields(withdrawn, null),
    recordReviewInboxApprovalCommand: null,
    blockers: [...summary.blockers, end],
  }
}

function endOfApproval(
  { approvalRef, approvedCommits, generatedAt }: NonNullable<CompanyShapeLaneExecutionPlanSummary>,
  laneId: string,
  notes: Fields[],
  commits: LaneCommit[],
): string | undefined {
  // These are the source task's notes, with its versions. For an approval from elsewhere, only the plan's time can be
  // compared.
  const version = Number(SOURCE_REFERENCE.exec(approvalRef ?? '')?.[1] ?? 0)
  const isAfterPlan = (note: Fields) => (noteTime(note) ?? 0) > Date.parse(generatedAt ?? '')
  const note = voidingNote(version ? notes : notes.filter(isAfterPlan), laneId, { version })
  if (note) return voidedBlocker(note)
  const changed = changedSince(commitsIn(approvedCommits), commits)
  return changed.length > 0 ? changedBlocker(changed) : undefined
}
