/** Works out all that the hub says about a run. Facts from the run's source win over what can be inferred. */
import type {
  NuvroTurnReceipt,
  TaskProjection,
  TaskProjectionTask,
  TaskProjectionTuskelEvent,
} from '../../../../types'
import { textOf, trimmedTextOf } from '../../../base/json/fields'
import { backendLabel, loopStageLabel, statePhrase, stateSourceLabel } from '../shared/labels'
import {
  latestTaskActivityAt,
  RUNNING_TASK_STATUSES,
  retryBudgetFromTask,
  statusOf,
  taskIsPendingReviewCard,
} from '../tasks/taskFacts'
import type {
  TeamHubActor,
  TeamHubAttentionState,
  TeamHubExecutionHandle,
  TeamHubGoalHandle,
  TeamHubLoopStage,
  TeamHubRun,
  TeamHubRunInput,
  TeamHubRunState,
  TeamHubValidation,
} from '../types'
import { resolveCoordination } from './coordination'
import { buildFilmRoom } from './filmRoom'
import { isActive } from './runFacts'
import { runStateFromTask } from './taskRun'

export const NO_VALIDATION = 'No receipt, review proof, or verifier result is attached.'

interface RunSetting {
  actor: TeamHubActor
  task?: TaskProjectionTask
  /** The newest line of the team's feed about that task. */
  feedEvent?: TaskProjectionTuskelEvent
  projection: TaskProjection | null
}

type Task = TaskProjectionTask | undefined

const IN_REVIEW_STATUSES = new Set(['needs-clarification', 'needs-review', 'review', 'blocked'])

export function resolveRun(
  run: TeamHubRunInput,
  { actor, task, feedEvent, projection }: RunSetting,
): TeamHubRun {
  const state = resolveRunState(run, task)
  const validation = resolveValidation(run, task, state)
  const goalHandle = resolveGoalHandle(run, task)
  const executionHandle = resolveExecutionHandle(run, state)
  const loopStage = resolveLoopStage(run, task, state, validation)
  const attention = resolveAttention(state, validation)
  const coordination = resolveCoordination(run, task, feedEvent)
  const { retryCount, retryLimit } = retryBudgetFromTask(task)
  return {
    id: run.id,
    title: run.title,
    projectId: run.projectId,
    actorId: actor.id,
    actorLabel: actor.label,
    state,
    backendLabel: backendLabel(run.backend),
    detail: run.detail,
    startedAt: run.startedAt ?? null,
    lastMovedAt: run.lastMovedAt ?? latestTaskActivityAt(task),
    missionAlwaysOn: run.missionAlwaysOn === true,
    goalHandle,
    executionHandle,
    loopStage,
    goalLine: resolveGoalLine(run, task, projection),
    sourceLabel: stateSourceLabel(run.stateSource),
    nextRunAt: run.nextRunAt ?? null,
    scheduleLine: resolveScheduleLine(run, task),
    retryCount,
    retryLimit,
    validation,
    coordination,
    attention,
    humanLine: humanLine(attention, validation),
    quickLine: `${actor.label} is ${statePhrase(state)} on ${run.title}. ${coordination.line}. ${goalHandle} -> ${executionHandle}. ${loopStageLabel(loopStage)}. ${validation.label}.`,
    filmRoom: buildFilmRoom(run, task, validation, state, loopStage),
    receiptPath: run.receipt?.path,
  }
}

const receiptFailed = (receipt?: NuvroTurnReceipt | null) =>
  receipt?.success === false || receipt?.expectation?.level === 'fail' || receipt?.status === 'error'

function resolveRunState(run: TeamHubRunInput, task: Task): TeamHubRunState {
  if (run.state) return run.state
  if (receiptFailed(run.receipt)) return 'needs'
  // The proof on a review card still has to be judged.
  if (run.review?.proof && !taskIsPendingReviewCard(task)) return 'passed'
  return runStateFromTask(task) ?? 'waiting'
}

function resolveValidation(run: TeamHubRunInput, task: Task, state: TeamHubRunState): TeamHubValidation {
  const { receipt } = run
  const score = receipt?.score ?? null
  const expected = textOf(receipt?.expectation?.label)
  if (receiptFailed(receipt)) {
    const detail = expected || textOf(receipt?.error) || 'Receipt says this needs review.'
    return { state: 'failed', label: 'Validation failed', detail, score }
  }
  if (task?.review?.proof || run.review?.proof) {
    const review = task?.review ?? run.review
    const detail = textOf(review?.proof) || 'Review proof exists.'
    return { state: 'passed', label: 'Validated', detail, reward: review?.reward ?? null }
  }
  if (score !== null || receipt?.expectation?.level === 'ok') {
    return {
      state: 'passed',
      label: `Receipt score ${score ?? 'ok'}`,
      detail: expected || 'Receipt passed.',
      score,
    }
  }
  return isActive({ state })
    ? { state: 'pending', label: 'Validation pending', detail: 'The run is still producing proof.' }
    : {
        state: 'missing',
        label: 'No validation yet',
        detail: NO_VALIDATION,
      }
}

function resolveGoalHandle(run: TeamHubRunInput, task: Task): TeamHubGoalHandle {
  if (run.goal || task?.objective) return '/goal'
  return run.taskId ? 'task' : 'manual'
}

function resolveExecutionHandle(run: TeamHubRunInput, state: TeamHubRunState): TeamHubExecutionHandle {
  if (run.cron || run.nextRunAt) return 'cron'
  return run.loop || isActive({ state }) ? '/loop' : 'manual'
}

function resolveLoopStage(
  run: TeamHubRunInput,
  task: Task,
  state: TeamHubRunState,
  validation: TeamHubValidation,
): TeamHubLoopStage {
  if (run.loopStage) return run.loopStage
  if (taskIsPendingReviewCard(task) || validation.state === 'failed') return 'review'
  if (validation.state === 'passed' || state === 'passed') return 'done'
  if (validation.state === 'pending') return 'validate'
  const status = statusOf(task)
  if (IN_REVIEW_STATUSES.has(status)) return 'review'
  if (status === 'failed') return 'retry'
  if (RUNNING_TASK_STATUSES.has(status)) return 'do'
  if (state === 'needs' || state === 'failed') return 'review'
  return run.longTerm || run.goal || task?.objective ? 'plan' : 'waiting'
}

function resolveGoalLine(run: TeamHubRunInput, task: Task, projection: TaskProjection | null): string {
  const goal = run.goal || task?.objective || projection?.goals?.items?.[0]
  return goal ? `Working toward: ${goal}` : 'Working toward the active project goal.'
}

function resolveScheduleLine(run: TeamHubRunInput, task: Task): string {
  const schedule = trimmedTextOf(run.schedule || task?.metadata?.cron || task?.metadata?.schedule)
  if (schedule) return `Cadence: ${schedule}`
  if (run.cron || run.nextRunAt) return 'Cadence: scheduled'
  return run.loop ? 'Cadence: active loop' : 'Cadence: manual'
}

const resolveAttention = (state: TeamHubRunState, validation: TeamHubValidation): TeamHubAttentionState =>
  state === 'needs' || state === 'failed' || validation.state === 'failed' ? 'needs_judgment' : 'quiet'

function humanLine(attention: TeamHubAttentionState, validation: TeamHubValidation): string {
  if (attention === 'needs_judgment') return `Needs you: ${validation.detail}`
  return validation.state === 'pending'
    ? 'No decision yet; validation is still running.'
    : 'No human decision needed.'
}
