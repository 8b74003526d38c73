/**
 * Tasks as the command-line tool keeps them; its names stay as they are. Most fields may be absent or null, and both
 * mean that nothing is known. Times are milliseconds unless they are text.
 */
import type { RoomMessageMeta } from './messages'
import type { MissionProjection, SteeringProjection } from './missions'
import type { Project } from './projects'
import type { Result } from './result'

/** The file in which a project's tasks are read. */
export interface TaskProjection {
  schema: 'nuvro.task_projection.v1' | (string & {})
  generated_at: string
  workspace_root?: string | null
  goals?: { source_path?: string | null; items?: string[] } | null
  streams?: TaskProjectionStream[]
  /** How much of the whole the file holds. */
  surface?: TaskSurface | null
  tuskel?: { feed?: TaskProjectionTuskelEvent[] } | null
  /** Added for a window, as `steering`. */
  missions?: MissionProjection[]
  steering?: SteeringProjection[]
  tasks: TaskProjectionTask[]
}

/** A folder with tasks that was found where checkouts lie. It need not be in the list of projects. */
export interface DiscoveredTasks {
  project: Required<Pick<Project, 'id' | 'name' | 'path' | 'addedAt'>>
  projection: TaskProjection
}

export interface TaskSurface {
  compact?: boolean
  full_task_count?: number
  visible_task_count?: number
  hidden_done_count?: number
  done_count?: number
  done_limit?: number
  /** How many events, and how many messages, each task keeps. */
  event_limit?: number | null
  message_limit?: number | null
  /** Prints everything. */
  full_ledger_command?: string
  mission_count?: number
  mission_total?: number
  steering_count?: number
}

export interface TaskProjectionTask {
  id: string
  /** Such as TRQ-41. A task answers to its `id`, `display_id` or `legacy_ref`. */
  display_id?: string | null
  legacy_ref?: string | null
  ref?: string | null
  title: string
  status: 'open' | 'claimed' | 'done' | (string & {})
  result?: string | null
  tag?: string | null
  claimed_by?: string | null
  owner?: string | null
  assigned_to?: string | null
  objective?: string | null
  created_at?: number | string | null
  claimed_at?: number | string | null
  column?: string | null
  stage_current?: string | null
  next_action?: { label?: string | null; [detail: string]: unknown } | null
  /** Ready command lines. */
  commands?: {
    page?: string | null
    step?: string | null
    chat?: string | null
    review_chat?: string | null
    human_accept?: string | null
    [name: string]: string | null | undefined
  } | null
  api?: Record<string, unknown> | null
  metadata?: TaskMetadata | null
  /** The version of the newest event. */
  current_version: number
  latest_event_type?: string | null
  updated_at?: number | null
  done_at?: number | null
  review?: TaskReview | null
  lineage?: {
    parent_task_id?: string | null
    parent_title?: string | null
    child_task_ids?: string[]
    child_titles?: string[]
    next_task_suggestion?: string | null
  } | null
  history?: {
    event_count?: number
    message_count?: number
    events_visible?: number
    messages_visible?: number
    events_truncated?: boolean
    messages_truncated?: boolean
  } | null
  messages: TaskMessage[]
  events: TaskProjectionEvent[]
  workspace_root?: string
}

export interface TaskMessage {
  version: number
  actor: string | null
  content: string
  created_at: number
  meta?: RoomMessageMeta
}

export interface TaskMetadata {
  assigned_to?: string | null
  auto_goal_source?: string | null
  automation_mode?: TaskAutomationMode | null
  cron?: string | null
  delegate_to?: string | null
  delegate_via?: string | null
  delegated_to?: string | null
  goal?: boolean | string | null
  goal_status?: string | null
  loop?: boolean | string | null
  loop_stage?: string | null
  next_run_at?: string | number | null
  parent_task_id?: string | null
  schedule?: string | null
  stage?: string | null
  tuskel_assignee?: string | null
  tuskel_channel?: string | null
  tuskel_member?: string | null
  thread_id?: string | null
  claimed_at?: string | number | null
  updated_at?: string | number | null
  verify?: string | null
  approval_status?: 'pending' | 'accepted' | 'revise' | 'skipped' | (string & {}) | null
  agent_review_pass_count?: number | string | null
  agent_reviewed_at?: string | number | null
  agent_reviewed_by?: string | null
  human_revision_count?: number | string | null
  human_revision_at?: string | number | null
  human_revision_by?: string | null
  human_revision_note?: string | null
  latest_agent_proof?: string | null
  task_goal?: string | null
  task_page_schema?: string | null
  task_page_step_command?: string | null
  source?: string | null
  [detail: string]: unknown
}

export interface TaskReview {
  reward?: number | null
  proof?: string | null
  lesson?: string | null
  next_task?: string | null
  approval_status?: string | null
  agent_review_pass_count?: number | string | null
  agent_certified?: boolean | null
  agent_certification_policy?: string | null
  human_revision_count?: number | string | null
  verification_chat?: TaskReviewChatContract | null
  [detail: string]: unknown
}

export interface TaskProjectionEvent {
  event_id: string
  task_id: string
  /** From 1 for each task. */
  version: number
  actor?: string | null
  event_type: 'created' | 'message' | 'claimed' | 'completed' | 'reviewed' | (string & {})
  payload?: Record<string, unknown> | null
  created_at: number
}

/** A line of the team's feed about a task. */
export interface TaskProjectionTuskelEvent {
  task_id?: string | null
  task_title?: string | null
  actor?: string | null
  kind?: 'claim' | 'result' | 'note' | (string & {}) | null
  channel?: string | null
  content?: string | null
  created_at?: number | string | null
  metadata?: Record<string, unknown> | null
}

/** Tasks with one objective. */
export interface TaskProjectionStream {
  objective?: string | null
  task_ids?: string[]
  /** Only in the file; windows get the ids. */
  tasks?: Partial<TaskProjectionTask>[]
  active_count?: number
  done_count?: number
  open_count?: number
  doing_count?: number
  blocked_count?: number
  review_count?: number
}

/** All about one task, to put over what the project's file says of it. */
export interface TaskPageContract {
  schema?: 'nuvro.task_page.v1' | (string & {})
  task?: Partial<TaskProjectionTask>
  actions?: Record<string, string | null | undefined>
  chat?: { recent_messages?: TaskMessage[] }
  stage?: { current?: string | null; next_action?: { label?: string | null } | null }
  review?: TaskReview | null
  goal?: { text?: string | null } | null
  api?: Record<string, unknown> | null
  [detail: string]: unknown
}

/** How a task's work is reviewed in a chat. */
export interface TaskReviewChatContract {
  schema?: 'nuvro.task_review_chat.v1' | (string & {})
  command?: string
  codex_prompt?: string
  pass_command?: string
  revise_command?: string
  human_accept_command?: string
  task?: {
    id?: string
    ref?: string
    title?: string
    status?: string
    objective?: string | null
    claimed_by?: string | null
  }
  review?: TaskReview | null
  required_checks?: string[]
  [detail: string]: unknown
}

/** What the installed command-line tool can do with tasks. */
export interface TaskCapabilities {
  schema?: 'nuvro.task_capabilities.v1' | (string & {})
  surfaces?: unknown
  filters?: {
    review_state?: {
      cli_flag?: string
      query?: string
      accepted?: string[]
      aliases?: Record<string, string[]>
    }
    [filter: string]: unknown
  }
  commands?: { current?: string; queue?: string; current_step?: string; [name: string]: unknown }
  current_step?: {
    api?: { method?: string; path?: string }
    safety?: unknown
    stage_safety?: unknown
    lanes?: unknown
  }
  [detail: string]: unknown
}

export type TaskCurrentQueueResult = Result<{
  page?: TaskPageContract | null
  selected?: Partial<TaskProjectionTask> | null
  current?: Record<string, unknown> | null
  queue?: Record<string, unknown> | null
  capabilities?: TaskCapabilities | null
}>

export interface TaskReadScope {
  goalId?: string
  tag?: string
  status?: string
  reviewState?: string
  limit?: number
  all?: boolean
}

/** A filter at the top wins over the same one in `scope`. */
export interface TaskReadPayload extends TaskReadScope {
  projectPath: string
  owner?: string
  actor?: string
  reviewer?: string
  scope?: TaskReadScope
}

export type TaskBoardLane = 'capture' | 'plan' | 'doing' | 'validate' | 'done'

export type TaskAutomationMode = 'manual' | 'auto' | 'turbo'

/** The task that a person asks about. It stays inside the window. */
export interface TaskAskTarget {
  projectId?: string
  projectPath?: string
  taskId: string
  taskTitle: string
  lane?: TaskBoardLane
  automationMode?: TaskAutomationMode
  owner?: string
  teamMember?: string
  note?: string
}

/** A decision that waits for the person, as its file puts it. */
export interface ReviewInboxItem {
  id: string
  status: string
  statusRaw: string
  statusInfo: {
    status: string
    known: boolean
    label: string
    state: string
    isWaitingForHuman: boolean
    isApprovalReferenceable: boolean
    isTerminal: boolean
  }
  isApprovalReferenceable: boolean
  sourceTask: string
  created: string | null
  title: string
  /** Relative to the project folder. */
  path: string
  decisionNeeded: string
  decisionTypes: string[]
  recommendation: string
  whyHumanNeeded: string
  proofRefs: string[]
  risks: string[]
  approveEffect: string
  approvalGuard: string
  recordedApproval: string
  recordedApprovalText: string
  recordedApprovalRef: string
  recordedApprovalSource: string
  recordedApprovalExecutionPlanReceipt: string
  holdEffect: string
  holdGuard: string
  stopEffect: string
  stopGuard: string
  rollback: string
  requiredReceipts: string[]
  liveCanaryChecklist: string[]
  userFacingAsk: string
}

export interface ReviewInboxSource {
  schema: 'nuvro.review_inbox_items.v1' | (string & {})
  error?: string
  generatedAt?: string
  projectRoot?: string
  itemsDir?: string
  statusFilter?: string
  totalCount: number
  returnedCount: number
  statusCounts: Record<string, number>
  items: ReviewInboxItem[]
}

/** One attempt to fix a problem, or to build an app, that a person asked for in a chat. */
export interface NativeProblemRun {
  runId: string
  sourceThreadId?: string
  projectPath?: string
  problem?: string
  /** The last three are final. */
  stage: 'queued' | 'building' | 'reviewing' | 'verifying' | 'landing' | 'merged' | 'blocked' | 'stopped'
  message?: string
  taskId?: string
  /** "engine · model", as `reviewEngine`. */
  buildEngine?: string
  reviewEngine?: string
  commit?: string
  updatedAt?: string
  kind?: 'app'
  appSlug?: string
  /** The project that a built app is installed for. */
  catalogProjectPath?: string
}
