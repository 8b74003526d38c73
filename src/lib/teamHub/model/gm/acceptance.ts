/** Which tasks the operator has accepted and when, and which ones still wait. */
import type { TaskProjectionTask } from '../../../../types'
import { finiteNumber } from '../../../base/json/fields'
import { numericTimestamp } from '../shared/time'
import {
  isTrue,
  reviewEvents,
  taskIsPendingReviewCard,
  taskIsReviewed,
  taskReviewApprovalStatus,
  taskReviewPassCount,
} from '../tasks/taskFacts'

const PASSES_TO_CERTIFY = 2

export const taskCountsAsAcceptedProof = (task: TaskProjectionTask): boolean =>
  taskReviewApprovalStatus(task) === 'accepted' || (task.review?.reward != null && taskIsReviewed(task))

export const taskIsCertifiedReviewCard = (task: TaskProjectionTask): boolean =>
  taskIsPendingReviewCard(task) &&
  (isTrue(task.metadata?.agent_certified) || taskReviewPassCount(task) >= PASSES_TO_CERTIFY)

/** 0 when unknown. */
export const taskAcceptedAt = (task: TaskProjectionTask): number =>
  normalizeGmTime(task.metadata?.accepted_at) ||
  normalizeGmTime(reviewEvents(task).at(-1)?.created_at) ||
  normalizeGmTime(task.done_at) ||
  normalizeGmTime(task.updated_at)

/** Also reads milliseconds that were stored as text. 0 is no time. */
export function normalizeGmTime(value: unknown): number {
  const number = finiteNumber(value) ?? 0
  return number > 1_000_000_000 ? number : (numericTimestamp(value) ?? 0)
}
