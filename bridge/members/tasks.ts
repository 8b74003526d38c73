import type {
  AppDescriptor,
  CompanyShapeStatus,
  DiscoveredTasks,
  MissionBlockResult,
  MissionEvent,
  MissionRunOptions,
  MissionRunResult,
  NativeProblemRun,
  Result,
  ReviewInboxSource,
  TaskCurrentQueueResult,
  TaskPageContract,
  TaskProjection,
  TaskProjectionTask,
  TaskReadPayload,
  TaskReviewChatContract,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

interface TaskAddress {
  projectPath: string
  taskId: string
}

/**
 * The answer to a task's change. It comes from the product's command-line tool, which stores the tasks, and keeps the
 * tool's own spelling.
 */
interface ChangedTask extends MaybeUncertain {
  task_id?: string
  task?: TaskProjectionTask
  projection?: TaskProjection
}

/**
 * After a command that was cut off, or whose answer can't be read, nobody knows whether the tool has written the
 * change.
 */
interface MaybeUncertain {
  timedOut?: boolean
  uncertainCommit?: boolean
}

interface AcceptedCounts {
  accepted?: number
  scanned?: number
  skipped?: number
  failed?: number
}

/** Tasks, missions, what waits for the person's decision, and jobs that fix a problem. */
export const tasks = {
  readTaskProjection: request<
    { projectPath: string },
    { projection: TaskProjection | null; error?: string }
  >().args('projectPath'),
  discoverTaskProjections: bareRequest<DiscoveredTasks[]>(),
  readTaskCurrent: request<TaskReadPayload, TaskCurrentQueueResult>(),
  readTaskQueue: request<TaskReadPayload, TaskCurrentQueueResult>(),
  readTaskPage: request<TaskAddress, Result<{ page?: TaskPageContract | null }>>(),
  readTaskDetail: request<TaskAddress, Result<{ task?: TaskProjectionTask }>>(),

  createTask: request<
    { projectPath: string; title: string; tag?: string; note?: string; actor?: string },
    Result<ChangedTask & { desktop_fallback?: boolean; cli_error?: string | null }>
  >(),
  delegateTask: request<
    {
      projectPath: string
      title: string
      owner: string
      via?: 'local' | 'tuskel'
      tag?: string
      note?: string
      actor?: string
    },
    Result<ChangedTask & { owner?: string; via?: string; handoff?: unknown }>
  >(),
  noteTask: request<TaskAddress & { note: string; actor?: string }, Result<ChangedTask>>(),
  claimTask: request<TaskAddress & { owner?: string }, Result<ChangedTask>>(),
  backlogTask: request<
    TaskAddress & { reason?: string; note?: string; actor?: string },
    Result<ChangedTask & { action?: string }>
  >(),
  stopTask: request<TaskAddress & { note?: string; actor?: string }, Result<ChangedTask>>(),
  finishTask: request<
    TaskAddress & { proof?: string; lesson?: string; next?: string; actor?: string },
    Result<ChangedTask>
  >(),
  reviewTask: request<
    TaskAddress & {
      reward?: number
      proof?: string
      lesson?: string
      next?: string
      actor?: string
      createNext?: boolean
    },
    Result<ChangedTask & { next_task_id?: string }>
  >(),
  reviseTask: request<TaskAddress & { note: string; actor?: string }, Result<ChangedTask>>(),
  continueTaskWork: request<
    TaskAddress & { actor?: string },
    Result<{
      action?: string
      task_id?: string
      parent_task_id?: string
      next_task_id?: string
      created?: boolean
      parent?: TaskProjectionTask | null
      next_task?: TaskProjectionTask | null
      safety?: { accepts_parent?: boolean; human_accept?: boolean; xp_after_human_accept?: boolean }
    }>
  >(),
  startTaskReviewChat: request<
    TaskAddress & { actor?: string; dryRun?: boolean },
    Result<{
      task_id?: string
      appended?: boolean
      version?: number
      contract?: TaskReviewChatContract
      task?: TaskProjectionTask
      compact_task?: TaskProjectionTask
      projection_path?: string
    }>
  >(),
  autoAcceptCertified: request<
    { projectPath: string; actor?: string; acceptAll?: boolean; limit?: number },
    Result<
      AcceptedCounts & {
        action?: string
        summary?: AcceptedCounts & Record<string, unknown>
        results?: unknown[]
        projection_path?: string
      }
    >
  >(),
  logTaskUxEvent: request<Record<string, string | number | boolean | null>, Result>(),
  recordLinkedTaskStartFailure: request<
    { stage: 'delegate' | 'claim'; reason: string },
    { ok: boolean }
  >().on('tarquen:linked-task-start-failed'),

  listReviewInboxItems: request<{ projectPath: string; status?: string }, ReviewInboxSource>().args(
    'projectPath',
    'status',
  ),
  getCompanyShapeStatus: request<{ projectPath: string }, CompanyShapeStatus>().args('projectPath'),

  runMission: request<
    { projectPath: string; missionId: string; opts?: MissionRunOptions },
    MissionRunResult
  >()
    .on('tarquen:mission-run')
    .args('projectPath', 'missionId', 'opts'),
  stopMission: request<{ runId: string }, Result>().on('tarquen:mission-stop').args('runId'),
  onMissionEvent: event<MissionEvent>(),
  runMissionBlock: request<
    { prompt: string; context?: string; projectPath?: string; documentPath?: string },
    MissionBlockResult
  >(),
  getMissionBlockStatus: request<
    { runId: string; projectPath?: string; documentPath?: string },
    MissionBlockResult
  >(),

  startProblemLoop: request<
    {
      projectPath: string
      sourceThreadId: string
      problem: string
      member?: string
      target: 'desktop' | 'project'
      kind?: 'app'
    },
    Result<{ run?: NativeProblemRun }>
  >(),
  listProblemLoops: request<{ sourceThreadId: string }, Result<{ runs: NativeProblemRun[] }>>(),
  stopProblemLoop: request<{ runId: string }, Result<{ run?: NativeProblemRun }>>(),
  onProblemLoopEvent: event<NativeProblemRun>(),
  resolveBuiltApp: request<
    { runId: string; sourceThreadId: string },
    Result<{ app?: AppDescriptor; projectPath?: string }>
  >(),
}
