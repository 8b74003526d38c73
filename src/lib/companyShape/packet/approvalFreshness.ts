/** Whether the whole batch's proof is recent enough to ask a person for approval. */
import type { Fields } from '../../base/json/fields'
import { BATCH_PRS, SOURCE_TASK } from '../batch'
import {
  buildPostMergeState,
  onlyUnknownMergeabilityBlockers,
  summarizePreflightFreshness,
} from '../receipts/preflight'
import type { CompanyShapePostMergeProofInventorySummary } from '../receipts/stepSummaries'
import { at, flag, list, summarizer, text, texts, value } from '../receipts/summaryFields'
import type { IntegrationFreshness } from './integration'
import { buildPostMergeApprovalRefreshFallback, findLastApprovalRefresh } from './refreshEvidence'

export type CompanyShapeApprovalFreshness = ReturnType<typeof buildApprovalFreshness>

const compactPreflight = summarizer({
  ...texts('receiptPath', 'generatedAt', 'mode', 'batchState'),
  postMergeProofRequired: flag,
  mergedPrs: list,
  preflightClean: flag,
  blockers: list,
  backendMasterSha: text,
  feedbackOpen: at('feedbackQueue.open', value),
})

export function buildApprovalFreshness(
  task: Fields | null,
  preflight: Fields | null,
  integration: IntegrationFreshness,
  inventory: CompanyShapePostMergeProofInventorySummary,
  now: number,
) {
  const postMergeState = buildPostMergeState(preflight)
  const preflightFreshness = summarizePreflightFreshness(preflight, now)
  const { allPrsMerged } = postMergeState
  const { isFresh } = preflightFreshness
  const isClean = Boolean(preflight?.preflightClean)
  const isOnlyUnknown = onlyUnknownMergeabilityBlockers(preflight)
  const isIntegrated = integration.status === 'current-with-latest-preflight'

  function judge() {
    if (allPrsMerged) return ['post-merge-production-proof-required', 'batch-already-merged'] as const
    if (!isFresh) return ['requires-fresh-preflight', 'stale-preflight-receipt'] as const
    if (integration.needsRefresh)
      return ['requires-local-integration-refresh', 'stale-local-integration-proof'] as const
    if (isClean) return ['preflight-clean-awaiting-human', 'awaiting-human-approval'] as const
    if (!isOnlyUnknown) return ['requires-fresh-preflight', 'hard-or-unclassified-preflight-blocker'] as const
    return [
      isIntegrated ? 'current-local-integration-github-unknown-awaiting-human' : 'requires-fresh-preflight',
      'github-mergeability-unknown',
    ] as const
  }

  const [status, blockerKind] = judge()
  return {
    scope: 'full-batch',
    status,
    safeToAct: false,
    safeToAskHumanApproval: !allPrsMerged && isFresh && isIntegrated && (isClean || isOnlyUnknown),
    blockerKind,
    postMergeState,
    preflightClean: isClean,
    preflightFreshness,
    requiredBefore: allPrsMerged
      ? 'feedback closure, customer proof, or parent completion'
      : 'merge, deploy, or live canary execution',
    lastRecordedRefresh:
      findLastApprovalRefresh(task) ?? buildPostMergeApprovalRefreshFallback(postMergeState, inventory),
    latestPreflight: compactPreflight(preflight),
    staleIf: [
      'backend master moves',
      'any PR head SHA changes',
      'any PR is no longer open, mergeable, and targeting master',
      'GitHub status checks appear or fail',
      'feedback queue count or canonical open ids materially change',
    ],
    requiredChecks: [
      'backend master current SHA',
      ...BATCH_PRS.map(
        pr => `PR #${pr} target branch, head SHA, mergeable state, merge_state_status, and status checks`,
      ),
      'feedback queue read-only total/open count and canonical open ids',
    ],
    requiredReceipt: `fresh preflight receipt copied into ${SOURCE_TASK} before any external action`,
  }
}
