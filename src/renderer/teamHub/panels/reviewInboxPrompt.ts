import {
  buildReviewInboxCurrentAuthority,
  buildReviewInboxCurrentHumanAsk,
  buildReviewInboxMissionChecklist,
} from '../../../lib/tasks/review/authority/authorityLines'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { CompanyShapeStatus, ReviewInboxItem } from '../../../types'

/** Asks an engine to explain a decision that waits, and nothing more. */
export function reviewInboxPacketPrompt(item: ReviewInboxItem, status?: CompanyShapeStatus | null): string {
  const line = (label: string, value?: string | null) => value && `${label}: ${value}`
  return joinParts(
    [
      `Review Inbox packet ${item.id}.`,
      'Summarize the decision, risk, and exact human approval needed.',
      line('Current authority', buildReviewInboxCurrentAuthority(item, status)),
      line('Current human ask', buildReviewInboxCurrentHumanAsk(item, status)),
      line('Current mission', buildReviewInboxMissionChecklist(item, status)),
      line('Approval guard', item.approvalGuard),
      line('Hold guard', item.holdGuard),
      line('Stop guard', item.stopGuard),
      'Do not merge, deploy, close feedback, or take external action.',
      line('Source', item.path),
    ],
    '\n',
  )
}
