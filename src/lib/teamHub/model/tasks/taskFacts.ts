/** What a task says about itself. Other programs write tasks, so any field may be missing or of another type. */
import type { TaskProjection, TaskProjectionEvent, TaskProjectionTask } from '../../../../types'
import { type Fields, finiteNumber, listOf, recordOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { cleanMemberOwner, normalizeTaskStatus } from '../shared/text'
import { numericTimestamp } from '../shared/time'

export const RUNNING_TASK_STATUSES = new Set([
  'active',
  'claimed',
  'doing',
  'in-progress',
  'in_progress',
  'running',
])
export const NEEDS_TASK_STATUSES = new Set([
  'blocked',
  'failed',
  'needs-clarification',
  'needs-review',
  'needs_clarification',
  'review',
])
export const TEAM_HUB_TASK_STATUSES = new Set([...RUNNING_TASK_STATUSES, ...NEEDS_TASK_STATUSES])
export const GOAL_TASK_TAGS = new Set(['goal', 'goal-step', 'endgame'])
export const LOOP_TASK_TAGS = new Set(['autopilot', 'loop', 'goal-step'])
export const CRON_TASK_TAGS = new Set(['cron', 'scheduled', 'schedule'])

/** After this many agent reviews only the owner's acceptance is left. */
const PASSES_FOR_OWNER_ACCEPTANCE = 3

/** The list's readable entries. */
export const recordsIn = <Item>(list: readonly Item[] | null | undefined): Item[] =>
  listOf(list).filter(isRecord)

export const tasksById = (projection: TaskProjection | null): Map<string, TaskProjectionTask> =>
  new Map(recordsIn(projection?.tasks).map(task => [task.id, task]))

export const statusOf = (task?: TaskProjectionTask): string => normalizeTaskStatus(task?.status)

/** Flags that came in through a command line are texts. */
export const isTrue = (flag: unknown): boolean => flag === true || flag === 'true'

export const taskReviewApprovalStatus = ({ review, metadata }: TaskProjectionTask): string =>
  normalizeTaskStatus(review?.approval_status || metadata?.approval_status || metadata?.review_status)

export const taskIsPendingReviewCard = (task?: TaskProjectionTask): boolean =>
  !!task && taskReviewApprovalStatus(task) === 'pending' && statusOf(task) === 'review'

export const taskReviewPassCount = ({ review, metadata }: TaskProjectionTask): number =>
  finiteNumber(review?.agent_review_pass_count ?? metadata?.agent_review_pass_count) ?? 0

export const taskIsOwnerAcceptanceReviewCard = (task?: TaskProjectionTask): boolean =>
  !!task && taskIsPendingReviewCard(task) && taskOwnerAcceptanceReady(task)

export const reviewEvents = (task: TaskProjectionTask): TaskProjectionEvent[] =>
  listOf(task.events).filter(event => normalizeTaskStatus(event?.event_type) === 'reviewed')

export const taskIsReviewed = (task: TaskProjectionTask): boolean =>
  normalizeTaskStatus(task.latest_event_type) === 'reviewed' || reviewEvents(task).length > 0

/** The slug of the member who owns the work. A claim counts only once the work is up for review. */
export const taskMemberOwner = (task?: TaskProjectionTask): string =>
  cleanMemberOwner(
    task?.metadata?.owner_member ||
      task?.metadata?.owner_member_id ||
      task?.owner ||
      (taskIsPendingReviewCard(task) && task?.claimed_by),
  )

export function latestTaskActivityAt(task?: TaskProjectionTask): number | null {
  const later = (latest: number, entry?: { created_at: unknown }) =>
    Math.max(latest, numericTimestamp(entry?.created_at) ?? 0)
  return listOf(task?.messages).reduce(later, listOf(task?.events).reduce(later, 0)) || null
}

export const retryBudgetFromTask = (task?: TaskProjectionTask) => ({
  retryCount: numberFromMetadata(task?.metadata, ['retry_count', 'retryCount', 'retries', 'attempts']),
  retryLimit: numberFromMetadata(task?.metadata, ['max_retries', 'maxRetries', 'retry_limit', 'retryLimit']),
})

function numberFromMetadata(metadata: Fields | null | undefined, keys: string[]): number | null {
  return keys.reduce<number | null>((found, key) => found ?? finiteNumber(metadata?.[key]), null)
}

const taskOwnerAcceptanceReady = (task: TaskProjectionTask) =>
  isTrue(task.metadata?.agent_certified) ||
  isTrue(task.review?.agent_certified) ||
  recordOf(task.review?.handoff).native_goal_status === 'agent_certified' ||
  taskReviewPassCount(task) >= PASSES_FOR_OWNER_ACCEPTANCE
