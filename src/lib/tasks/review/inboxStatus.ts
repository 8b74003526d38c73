/** Where a decision stands: whether it waits for the person, may be cited as an approval, or is closed. Pure. */
import type { ReviewInboxItem } from '../../../types'

type StatusInfo = ReviewInboxItem['statusInfo']

const UNKNOWN = {
  label: 'Unknown',
  state: 'unknown',
  isWaitingForHuman: false,
  isApprovalReferenceable: false,
  isTerminal: false,
}

const REVIEW_INBOX_STATUS_MODEL = new Map<string, Partial<StatusInfo>>([
  ['needs-human', { label: 'Needs human', state: 'pending', isWaitingForHuman: true }],
  ['approved', { label: 'Approved', state: 'approved', isApprovalReferenceable: true }],
  [
    'accepted-proof',
    { label: 'Accepted proof', state: 'approved', isApprovalReferenceable: true, isTerminal: true },
  ],
  ['held', { label: 'Held', state: 'held' }],
  ['stopped', { label: 'Stopped', state: 'stopped', isTerminal: true }],
  ['done', { label: 'Done', state: 'done', isTerminal: true }],
  ['unknown', UNKNOWN],
])

export const normalizeReviewInboxStatus = (written?: string | null): string =>
  written
    ?.trim()
    .toLowerCase()
    .replace(/[_\s]+/g, '-') || 'unknown'

/** An unknown status is its own label, and allows nothing. */
export function describeReviewInboxStatus(written?: string | null): StatusInfo {
  const status = normalizeReviewInboxStatus(written)
  const row = REVIEW_INBOX_STATUS_MODEL.get(status)
  return { status, known: Boolean(row), ...UNKNOWN, ...(row ?? { label: written ?? '' }) }
}

export const isReviewInboxApprovalStatus = (written?: string | null): boolean =>
  describeReviewInboxStatus(written).isApprovalReferenceable
