/** Finds the source task's last note about a refresh of the approval packet, by its words. */
import { type Fields, textOf } from '../../base/json/fields'
import { collapseSpaces, cutStart, cutText } from '../../base/text/plainText'
import type { CompanyShapePostMergeState } from '../receipts/preflight'
import type { CompanyShapePostMergeProofInventorySummary } from '../receipts/stepSummaries'
import { notesOf } from '../sourceTask'
import { present } from './wording'

const POST_MERGE_EVIDENCE = 'post-merge proof inventory evidence'
const BLOCKER_EVIDENCE = 'split-lane blocker summary evidence'
const BLOCKER_WORDS = /split-lane blocker|blockerSummary|blockerDetails/i

/** A note proves a kind if all patterns in one of that kind's rows match. */
const EVIDENCE: [kind: string, ...patterns: RegExp[]][] = [
  [
    'full-batch preflight evidence',
    /PR *#?67.*PR *#?71|PRs #67-#71/i,
    /rechecked|gate refresh|mergeable|mergeability|preflight|approval handoff/i,
  ],
  [
    'split-lane proof',
    /split-lane readiness|lane packet|split lanes/i,
    /ready-for-human-decision|5\/5|gate receipt|fresh/i,
  ],
  [
    'gate refresh/preflight/stability evidence',
    /gate refresh|feedback-batch-gate-refresh|preflight|stability/i,
    /backend master|hold-for-refresh|failed closed|mergeability|UNKNOWN|latest sample/i,
  ],
  [
    'aggregate receipt evidence',
    /feedback-batch-refresh-lanes|aggregate receipt|fetchedBackendMasterSha|conflictFiles|origin\/master advanced/i,
    /backend|lane|hold-for-refresh|blocker|churn|conflict/i,
  ],
  [
    'lane execution-plan safeToAct=false evidence',
    /lane[ -]execution-plan|execution-plan receipt|approval-text/i,
    /safeToAct=false|no merge|no external action|before any merge\/deploy\/canary|production/i,
  ],
  [
    'lane execution-result safeToAct=false evidence',
    /lane[ -]execution-result|execution-result receipt|feedback_batch_lane_execution_result/i,
    /safeToAct=false|no merge|no external action|decision trace|mergeSha|runUrl|canary receipt|production/i,
  ],
  [
    'lane ask bundle safeToAct=false evidence',
    /lane ask bundle|lane-ask-bundle|ask bundle receipt/i,
    /safeToAct=false|no merge|no external action|approval/i,
  ],
  [
    'lane closeout audit safeToAct=false evidence',
    /lane closeout audit|lane-closeout-audit|feedback_batch_lane_closeout_audit/i,
    /safeToAct=false|externalActionsAllowed=false|execution-result|deploy artifacts|production proof|receipt/i,
  ],
  ['latest-human-approval evidence', /latest-human-approval|Human approval note|approval-ref resolver/i],
  [
    'feedback closure/mutation receipt evidence',
    /feedback[ _]closure[ _]approval|feedback[ _]mutation[ _]receipt|feedback-batch:feedback-(closure-approval|mutation-receipt)/i,
    /safeToAct=false|externalActionsAllowed=false|mutatesFeedback=false|receipt|evidence/i,
  ],
  [
    'customer proof send approval evidence',
    /customer[ _]proof[ _]send[ _](approval|receipt)|parent closeout review|feedback-batch:(customer-proof-send-(approval|receipt)|parent-closeout-review)|feedback_batch_parent_closeout_review|latest-human-customer-proof-send-approval/i,
    /(safeToAct|externalActionsAllowed|sendsCustomerMessage|customerFacingAllowed)=false|receipt|evidence|approval/i,
  ],
  [
    POST_MERGE_EVIDENCE,
    /post-merge proof inventory|post-merge-proof-inventory|already merged/i,
    /safeToAct=false|externalActionsAllowed=false|no merge|receipt/i,
    /deploy|live canary|decision-trace|customer proof|feedback mutation/i,
  ],
  [
    'Review Inbox live authority evidence',
    /Review Inbox live authority|review-inbox:list|currentAuthority|currentHumanAsk|current human ask/i,
    /safeToAct=false|askable=|closeout=blocked|fresh runway|freshness=|hold-for-refresh|approval text|approve-or-hold|no-action authority|full-batch boundary|fullBatch=blocked|cannot be misread as authority|no merge|does not merge/i,
  ],
  [BLOCKER_EVIDENCE, BLOCKER_WORDS, /safeToAct=false|externalActionsAllowed=false|no merge|no external/i],
  [
    BLOCKER_EVIDENCE,
    BLOCKER_WORDS,
    /readyCount=0|not fresh|hold-for-refresh|refresh before asking|expires in \d+ seconds/i,
  ],
  [
    'current brief safeToAct=false evidence',
    /current brief|live brief|company-shape:brief/i,
    /safeToAct=false|safeToAskHumanApproval|preflight fresh|5\/5|hold-for-refresh|degraded to hold|proof aged out|missionAudit|safeToMarkComplete=false|validate:overnight.*0 failures/i,
  ],
  [
    'automatic cadence receipt-only proof',
    /automatic cadence receipt|Team Hub cadence|company-shape maintenance|receipt-only/i,
    /safeToAct=false|explicit human approval|ready-for-human-approval|ask bundle/i,
    /lane|company-shape/i,
  ],
]

/** A plan describes future work, and so proves nothing. */
export function approvalRefreshEvidenceKinds(content: string): string[] {
  if (/^\s*Plan:/i.test(content)) return []
  const rows = EVIDENCE.filter(([, ...patterns]) => patterns.every(pattern => pattern.test(content)))
  return [...new Set(rows.map(([kind]) => kind))]
}

export function findLastApprovalRefresh(task: Fields | null) {
  for (const { version, actor, content } of notesOf(task).reverse()) {
    const kinds = approvalRefreshEvidenceKinds(textOf(content))
    if (kinds.length > 0)
      return { version, actor, content: `[${kinds.join(', ')}] ${abridged(textOf(content))}` }
  }
  return null
}

/** Used instead of a note once the batch is merged. */
export function buildPostMergeApprovalRefreshFallback(
  postMerge: CompanyShapePostMergeState,
  inventory: CompanyShapePostMergeProofInventorySummary,
) {
  if (!postMerge.allPrsMerged) return null
  const receipt = inventory?.receiptPath ?? postMerge.latestPreflightReceipt
  const blockers = inventory?.blockers.slice(0, 3).join('; ')
  const parts = present(
    `[${POST_MERGE_EVIDENCE}] post-merge proof inventory fallback: PRs #67-#71 are already merged;`,
    'safeToAct=false; externalActionsAllowed=false; no merge authority;',
    'missing deploy/live canary/decision-trace, feedback mutation, and customer proof receipts;',
    receipt && `receipt ${receipt}`,
    inventory?.generatedAt && `generatedAt ${inventory.generatedAt}`,
    blockers && `blockers ${blockers}`,
  )
  return { version: null, actor: 'company-shape-status', content: parts.join(' ') }
}

/** Cuts the middle, as a note's conclusion is at its end. */
function abridged(content: string): string {
  const line = collapseSpaces(content)
  return line.length > 500 ? `${cutText(line, 300)}... ${cutStart(line, 180)}` : line
}
