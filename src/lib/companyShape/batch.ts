/** The batch of backend pull requests that is judged, and the paths of its documents. Pages may import this. */
import { MINUTE_MS } from '../base/durations'

export const BATCH_PRS = [67, 68, 69, 70, 71]

/** Every decision on the batch is a note on this task. */
export const SOURCE_TASK = 'TRQ-309'
export const REVIEW_INBOX_FEEDBACK_BATCH_ITEM_ID = 'review-feedback-pr-batch-2026-05-10'

export const PREFLIGHT_VALID_FOR_SECONDS = 300
/** The least remaining time of a preflight that lets the person answer. */
export const PREFLIGHT_READY_MIN_REMAINING_SECONDS = 120
export const LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS = 10 * MINUTE_MS

/** Added to whatever names an action: it only advises, and authorizes nothing. */
export const NO_AUTHORITY = { externalActionsAllowed: false, safeToAct: false } as const

export const COMPANY_FOLDER = 'nuvro/features/company-shape'

/** Paths relative to the project, in the order of the status. */
export const DOCUMENTS = {
  strategy: `${COMPANY_FOLDER}/strategy.md`,
  fundraise: `${COMPANY_FOLDER}/fundraise-readiness.md`,
  proofChain: `${COMPANY_FOLDER}/workspace-seat-proof-chain.md`,
  repeatReceipt: `${COMPANY_FOLDER}/workspace-seat-repeat-receipt.md`,
  canaryRunbook: `${COMPANY_FOLDER}/feedback-batch-live-canary-runbook.md`,
  splitPlan: `${COMPANY_FOLDER}/feedback-batch-split-plan.md`,
  decisionTrace: `${COMPANY_FOLDER}/feedback-decision-trace.md`,
  loopQueue: `${COMPANY_FOLDER}/customer-loop-queue.md`,
  weeklyReport: `${COMPANY_FOLDER}/reports/feedback-batch-2026-05-10.md`,
  integrationReport: `${COMPANY_FOLDER}/integration/feedback-batch-2026-05-10.md`,
  inboxItem: 'nuvro/features/review-inbox/items/feedback-pr-batch-2026-05-10.md',
}
