import type { CompanyShapeStatus, ReviewInboxItem, ReviewInboxSource } from '../../../../types'
import { collapseSpaces } from '../../../base/text/plainText'
import { pluralize } from '../../../base/text/pluralize'
import {
  buildReviewInboxCurrentAuthority,
  buildReviewInboxCurrentHumanAsk,
  buildReviewInboxMissionChecklist,
} from '../../../tasks/review/authority/authorityLines'

/** The approvals that wait for a person: all are counted, the first three told. */
export function buildCommanderReviewInboxSnapshot(
  inbox: Pick<ReviewInboxSource, 'items'> | null | undefined,
  status?: CompanyShapeStatus | null,
): string {
  const waiting = inbox?.items?.filter(item => item.status === 'needs-human') ?? []
  if (waiting.length === 0) return 'Review Inbox: no human approval packets are waiting.'
  return [
    `Review Inbox: ${pluralize(waiting.length, 'human approval packet is', 'human approval packets are')} waiting.`,
    ...waiting.slice(0, 3).flatMap(item => linesOf(item, status)),
  ].join('\n')
}

const linesOf = (item: ReviewInboxItem, status?: CompanyShapeStatus | null) => [
  `needs: ${item.id} [${item.sourceTask || 'no task'}] ${item.title}`,
  ...Object.entries({
    decision: collapseSpaces(item.decisionNeeded),
    recommendation: collapseSpaces(item.recommendation),
    'current authority': buildReviewInboxCurrentAuthority(item, status),
    'current human ask': buildReviewInboxCurrentHumanAsk(item, status),
    'current mission': buildReviewInboxMissionChecklist(item, status),
    'approval guard': item.approvalGuard,
    'hold guard': item.holdGuard,
    'stop guard': item.stopGuard,
    risk: item.risks?.[0],
    source: item.path,
  }).flatMap(([label, value]) => (value ? `  ${label}: ${value}` : [])),
]
