import type { TaskProjectionTask } from '../../../../types'
import { textOf } from '../../../base/json/fields'
import { taskDisplayRef, taskDisplayTitle } from '../../../tasks/taskDisplay'
import { normalizeTaskStatus } from '../shared/text'
import { taskNextAction } from '../tasks/nextAction'
import {
  CRON_TASK_TAGS,
  GOAL_TASK_TAGS,
  isTrue,
  LOOP_TASK_TAGS,
  latestTaskActivityAt,
  NEEDS_TASK_STATUSES,
  RUNNING_TASK_STATUSES,
  statusOf,
  TEAM_HUB_TASK_STATUSES,
  taskIsOwnerAcceptanceReviewCard,
  taskIsPendingReviewCard,
  taskReviewPassCount,
} from '../tasks/taskFacts'
import type { TeamHubLoopStage, TeamHubRunInput, TeamHubRunState } from '../types'

const VALID_LOOP_STAGES: TeamHubLoopStage[] = ['plan', 'review', 'do', 'validate', 'retry', 'done', 'waiting']

export const taskVisibleInTeamHub = (task: TaskProjectionTask): boolean =>
  TEAM_HUB_TASK_STATUSES.has(statusOf(task)) || isGoalTask(task) || hasLoopState(task) || hasCronState(task)

export function runFromProjectionTask(
  task: TaskProjectionTask,
  projectId: string,
  tasksById: ReadonlyMap<string, TaskProjectionTask>,
): TeamHubRunInput {
  const { parent_task_id: parentId, cron, schedule, next_run_at } = task.metadata ?? {}
  const title = taskDisplayTitle(task, 64)
  const isCard = taskIsPendingReviewCard(task)
  const goal = isCard
    ? `Review Card: ${title}`
    : goalForProjectionTask(task, parentId ? tasksById.get(parentId) : undefined)
  const state = runStateFromTask(task)
  return {
    id: `task:${task.id}`,
    title,
    projectId,
    taskId: task.id,
    taskTitle: title,
    goal,
    longTerm: !!goal || isGoalTask(task) || !!parentId,
    detail: isCard ? reviewCardDetail(task) : taskNextAction(task),
    lastMovedAt: latestTaskActivityAt(task),
    loop: !!state || hasLoopState(task),
    cron: hasCronState(task),
    schedule: [cron, schedule].find(text => typeof text === 'string') ?? null,
    nextRunAt: next_run_at ?? null,
    loopStage: isCard ? 'review' : loopStageFromProjectionTask(task),
    state,
    stateSource: 'task_projection',
    review: task.review,
  }
}

/** Undefined unless the task is at work or waits for somebody. */
export function runStateFromTask(task?: TaskProjectionTask): TeamHubRunState | undefined {
  const status = statusOf(task)
  if (NEEDS_TASK_STATUSES.has(status)) return taskIsOwnerAcceptanceReviewCard(task) ? 'passed' : 'needs'
  return RUNNING_TASK_STATUSES.has(status) ? 'running' : undefined
}

const isTagged = (task: TaskProjectionTask, tags: Set<string>) => tags.has(normalizeTaskStatus(task.tag))

const isGoalTask = (task: TaskProjectionTask) => isTrue(task.metadata?.goal) || isTagged(task, GOAL_TASK_TAGS)

const hasLoopState = (task: TaskProjectionTask) =>
  isTrue(task.metadata?.loop) || !!task.metadata?.loop_stage || isTagged(task, LOOP_TASK_TAGS)

const hasCronState = (task: TaskProjectionTask) =>
  !!(task.metadata?.cron || task.metadata?.schedule || task.metadata?.next_run_at) ||
  isTagged(task, CRON_TASK_TAGS)

function goalForProjectionTask(task: TaskProjectionTask, parent?: TaskProjectionTask): string | undefined {
  const own = task.objective || (isTrue(task.metadata?.goal) && task.title)
  const inherited = parent?.objective || parent?.title
  return textOf(own || inherited || (isTagged(task, GOAL_TASK_TAGS) && task.title)) || undefined
}

function reviewCardDetail(task: TaskProjectionTask): string {
  const ref = taskDisplayRef(task)
  return taskIsOwnerAcceptanceReviewCard(task)
    ? `Owner acceptance for ${ref}. ${taskReviewPassCount(task)} agent passes are already attached; accept pays Career XP, revise returns it to the member.`
    : `Review proof for ${ref}. Accept pays Career XP; revise returns it to the member.`
}

function loopStageFromProjectionTask(task: TaskProjectionTask): TeamHubLoopStage | undefined {
  const stated = normalizeLoopStage(task.metadata?.loop_stage || task.metadata?.stage)
  return stated ?? (hasCronState(task) && !RUNNING_TASK_STATUSES.has(statusOf(task)) ? 'waiting' : undefined)
}

function normalizeLoopStage(text: unknown): TeamHubLoopStage | undefined {
  const word = normalizeTaskStatus(text)
  if (RUNNING_TASK_STATUSES.has(word) || word === 'execute' || word === 'executing') return 'do'
  if (word === 'needs_review' || word === 'needs-review') return 'review'
  return word === 'queued' ? 'plan' : VALID_LOOP_STAGES.find(stage => stage === word)
}
