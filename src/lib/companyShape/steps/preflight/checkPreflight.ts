import { type Fields, listOf } from '../../../base/json/fields'
import { present } from '../../packet/wording'
import { MERGED_PR } from '../../receipts/preflight'
import { summarize } from '../../receipts/summaryFields'
import type { ExpectedReviewState } from './expectedQueue'
import type { OutsideState } from './outsideState'
import { mergeBlockers, notOpenBlocker, wrongTargetBlocker } from './pullRequests'

export function checkPreflight(
  { backendMasterSha, prs, feedbackQueue }: OutsideState,
  expected: ExpectedReviewState,
) {
  const batchState = batchStateOf(prs)
  const blockers = present(
    !backendMasterSha && 'backend master SHA unavailable',
    ...prs.flatMap(prBlockers),
    batchState === 'all-prs-merged' &&
      'PR batch #67-#71 is already merged; collect deploy, live canary, and decision-trace proof before feedback closure or customer-facing claims',
    batchState === 'mixed-pr-state' &&
      'PR batch #67-#71 has mixed open/merged state; stop merge approval asks and reconcile post-merge proof before proceeding',
    ...queueBlockers(feedbackQueue, expected),
  )
  return {
    preflightClean: blockers.length === 0,
    batchState,
    mergedPrs: prs.filter(isMerged).map(pr => summarize(MERGED_PR, pr)),
    postMergeProofRequired: batchState === 'all-prs-merged',
    blockers,
  }
}

const isMerged = ({ state }: Fields) => state === 'MERGED'

function batchStateOf(prs: Fields[]) {
  if (prs.some(({ error }) => error)) return 'pr-state-unavailable'
  if (prs.every(isMerged)) return 'all-prs-merged'
  if (prs.some(isMerged)) return 'mixed-pr-state'
  return prs.every(({ state }) => state === 'OPEN') ? 'open-prs' : 'blocked-pr-state'
}

function prBlockers(pr: Fields): string[] {
  if (pr.error) return [`PR #${pr.number} state unavailable: ${pr.error}`]
  if (isMerged(pr))
    return present(
      wrongTargetBlocker(pr),
      !pr.mergeSha && `PR #${pr.number} is merged but missing merge SHA`,
      !pr.mergedAt && `PR #${pr.number} is merged but missing mergedAt`,
    )
  return present(
    wrongTargetBlocker(pr),
    notOpenBlocker(pr),
    ...(pr.state === 'OPEN' ? mergeBlockers(pr) : []),
  )
}

function queueBlockers(queue: Fields, expected: ExpectedReviewState): string[] {
  if (queue.error) return [`feedback queue unavailable: ${queue.error}`]
  const { expectedTotal, expectedOpen, expectedCanonicalIds } = expected
  const openIds = listOf<string>(queue.canonicalOpenIds)
  const missing = expectedCanonicalIds.filter(id => !openIds.includes(id)).join(', ')
  const unexpected = openIds.filter(id => !expectedCanonicalIds.includes(id)).join(', ')
  return present(
    queue.total !== expectedTotal && `feedback total is ${queue.total}, expected ${expectedTotal}`,
    expectedOpen !== null &&
      queue.open !== expectedOpen &&
      `feedback open count is ${queue.open}, expected approval packet count ${expectedOpen}`,
    (missing || unexpected) &&
      present(
        'feedback queue open-id drift',
        missing && `missing expected ids: ${missing}`,
        unexpected && `unexpected open ids: ${unexpected}`,
        'refresh feedback-decision-trace expected_open_feedback_ids before closure',
      ).join('; '),
  )
}
