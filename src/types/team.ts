/** The members of a project's team, and what they are doing. */
import type { AGENT_ENGINES } from '../lib/engines/engineFacts'
import type { AcpRegistryBackend, Backend } from './engines'
import type { Result } from './result'

/** One member, read from its folder in the project or from the backend. */
export interface ProjectTeamMember {
  slug: string
  name: string
  role: string
  description: string
  engine: string
  currentGoal: string
  mission: string
  /** The mission was read, or there is known to be none. */
  missionKnown: boolean
  source: 'local' | 'backend'
  /** Why the backend's list wasn't used. */
  fallbackReason?: string
  memberId?: string
  runtimeAgentId?: string
  status?: string
  surface?: string
  lifecycle?: string
  canRead?: boolean
  canPlan?: boolean
  canExecute?: boolean
  canApprove?: boolean
  loopStatus: ProjectMemberLoopStatus | null
  alwaysOn: ProjectMemberAlwaysOnState
}

/** What came of a member's runs in the last seven days. */
export interface MemberWeek {
  total: number
  /** They moved a task or committed real work. */
  useful: number
  /** As far as the engines told it. */
  usd: number
  /** Every engine did. */
  isAllPriced: boolean
}

/** What stands on a member's loop card. */
export interface ProjectMemberLoopStatus {
  state: 'working' | 'waiting' | 'blocked' | 'needs_you' | 'done' | 'ready'
  /** One line. */
  now: string
  goal: string | null
  proof: string | null
  blocker: string | null
  reflection: string | null
  nextRunImprovement: string | null
  selfImprovementProof: string | null
  lastWakeAt: string | null
  nextWakeAt: string | null
  leaseStatus: 'running' | 'idle' | 'stale' | 'stopped' | 'skipped'
  running: boolean
  receiptPath: string | null
  tuskelEvent: ProjectMemberTuskelEvent | null
  tuskelFeedPath: string | null
  wakeDecision: string | null
  wakeReason: string | null
  wakeNextCommand: string | null
  wakeReceiptPath: string | null
  /** How far the work in the member's own worktree is from being merged. */
  merge: {
    branch?: string | null
    headSha?: string | null
    prUrl?: string | null
    prState?: string | null
    commitsAhead?: number | null
  } | null
  lastWorkUpdate: {
    text: string
    at?: string | number | null
    taskId?: string | null
    taskRef?: string | null
    verified?: boolean
  } | null
  safeStop: string
  startCommand: string
  statusCommand: string
}

/** One line of the project's member feed: a finished run. */
export interface ProjectMemberTuskelEvent {
  schema: 'nuvro.tuskel.member_feed_event.v1' | (string & {})
  id: string
  created_at: string | null
  channel: 'team' | (string & {})
  source: 'member-operate' | (string & {})
  actor: string
  member: string
  kind: 'claim' | 'result' | 'ask' | 'failed' | 'blocked' | 'status' | (string & {})
  /** As the run's receipt gives it. */
  status: string
  ok: boolean
  live_proof?: boolean
  title?: string | null
  content: string
  receipt_path?: string | null
  receipt_relpath?: string | null
  latest_loop_path?: string | null
  latest_loop_relpath?: string | null
  feed_path?: string | null
  feed_relpath?: string | null
  proof?: string | null
  /** Null when no engine ran. */
  agent?: {
    engine: string | null
    model: string | null
    sandbox: string | null
    ok: boolean | null
    status: number | string | null
    timed_out: boolean | null
    proof_only_env: boolean | null
  } | null
  metadata?: Record<string, unknown>
}

/** What a member has spent today. A day of the books is one in UTC. */
export type MemberSpendStatus =
  | {
      ok: true
      date: string
      runs: number
      /** Everything, estimates for engines on the person's own subscription included. */
      estCostUsd: number
      billedCostUsd: number
      capUsd: number
      /** The general limit, which doesn't count estimates. */
      capIsDefault: boolean
      openReservations: number
      /** What the limit has counted of runs that are over. */
      countedUsd: number
      /** What those that are going may still cost. Null when one of them began without a limit. */
      openUsd: number | null
      dayEndsAt: string
      /** Why no other run would start. Without `until`, the limit allows none at all. */
      hold: { reason: string; until: string | null } | null
    }
  /** `damage` names the file that can't be read, and the way out. */
  | { ok: false; hold?: { reason: string; code: string }; damage?: string; error?: string }

/** A member's keep-working switch. */
export interface ProjectMemberAlwaysOnState {
  on: boolean
  enabledAt: string | null
  /** Who has turned it on (`accountOwner`). Null for nobody who was signed in, and from earlier versions. */
  enabledBy: string | null
  /** The engine that was chosen when the switch was turned on. */
  continuousChoice: unknown
  /** Milliseconds; set while a run is live. */
  workingSince: number | null
  intervalMinutes: number
  desktopSchedulerPid: number | null
  lastTickAt: string | null
  lastError: string | null
  running: boolean
  noProgressCount: number
  lastOutcomeKey: string | null
  lastOutcomeAt: string | null
  pausedReason: string | null
  keepWorking: Record<string, unknown> | null
  /** The last time that the engine ran out of usage. */
  engineLimit: { engine: string; model: string | null; at: string | null } | null
  /** US dollars; null means the general limit. */
  dailyCapUsd: number | null
  reservationUsd: number | null
  spend: MemberSpendStatus | null
  /** The member can go on working after the application has quit. */
  agentSupported: boolean
  agentInstalled: boolean
}

export interface ProjectMemberContract {
  name: string
  role: string
  mission: string
  scope: string
  proof: string
  stopRule: string
  slug?: string
  skills?: string[]
  apps?: string[]
  /** Made from a bare name: its first chat finds out the rest. */
  setup?: boolean
}

export interface MemberDraft extends ProjectMemberContract {
  suggested_skills: string[]
  suggested_apps: string[]
}

export type MemberDraftResult = Result<{
  draft?: MemberDraft
  catalog?: { skills: string[]; apps: { slug: string; name: string }[] }
}>

export type CreateProjectMemberResult = Result<{
  slug?: string
  path?: string
  missionPath?: string
  logPath?: string
  skills?: string[]
  apps?: string[]
  member?: ProjectTeamMember
}>

/** The project of a request about a member. */
export interface MemberLifecyclePayload {
  projectPath: string
  projectId?: string
}

export interface ArchivedTeamMember {
  archiveId: string
  slug: string
  name: string
  archivedAt: number
  home?: boolean
}

export interface ArchiveProjectMemberResult {
  ok: boolean
  error?: string
  /** Tasks that the member still holds. */
  tasks?: { id: string; title: string }[]
  [detail: string]: unknown
}

/** Something that a member would look back on. */
export interface MemberDreamSource {
  id: string
  file: string
  text: string
}

export interface MemberDreamPreview {
  id: string
  sources: MemberDreamSource[]
  createdAt: number
}

export interface MemberDreamReview {
  id: string
  slug: string
  createdAt: number
  durationMs: number
  sources: MemberDreamSource[]
  /** What the member would change. Nothing is changed by itself. */
  proposal: string
  credits: number | null
  mode: 'proposal-only'
}

export type TeamSuggestionsResult = Result<{
  hire?: TeamHireSuggestion | null
  retire?: TeamRetireSuggestion | null
}>

export interface TeamHireSuggestion {
  id: string
  kind: 'hire'
  name: string
  job: string
  /** How often such work was asked for. */
  count: number
}

export interface TeamRetireSuggestion {
  id: string
  kind: 'retire'
  slug: string
  name: string
  idleDays: number
  neverMessaged: boolean
}

export interface ProjectFeatureSummary {
  slug: string
  title: string
  status: string
}

/** The engine on which a member works by itself. */
export type MemberBrain = (typeof AGENT_ENGINES)[number] | 'antigravity'

/** What a person can choose for a member. Each runs on one of the brains. */
export type MemberEngine = Exclude<Backend, 'home' | 'qv' | AcpRegistryBackend>

export interface MemberBrainConfig {
  engine: MemberEngine
  model?: string
}

/** A group within the team. */
export interface ProjectPod {
  version: 1
  slug: string
  name: string
  parent: string | null
  lead: string
  /** The lead among them. */
  members: string[]
  /** The member who checks the group's work. */
  verifier: string | null
  human: string | null
  owns: string[]
  can_do_alone: string[]
  hands_off_to: string[]
}

export interface ProjectPodWarning {
  code: string
  pod: string | null
  message: string
}

export type ProjectPodsSnapshot = Result<{
  pods: ProjectPod[]
  warnings: ProjectPodWarning[]
}>

/** Who a member is, as its engine is told. */
export interface MemberIdentity {
  slug?: string
  name: string
  role: string
  projectName: string
  mission: string
  missionKnown?: boolean
  setupMode?: boolean
}

/** A member's run at a glance. */
export interface MemberWorkCard {
  slug: string
  status: 'waking' | 'working' | 'done' | 'failed'
  goal: string | null
  next: string | null
  proof: string | null
  /** The latest actions, newest first. */
  tools: string[]
  toolCount: number
  thinking: string | null
  result: string | null
  startedAt: number
  updatedAt: number
  outcome?: { status: string; label: string }
}

export type RunEventType = 'started' | 'stdout' | 'stderr' | 'error' | 'exit'

/** A line or a turn of a member's loop. */
export interface MemberLoopEvent {
  slug: string
  projectPath: string
  runId: string
  /** The main process writes this run's chat card; the window only shows the news. */
  keepWorking?: boolean
  type: RunEventType
  line?: string
  code?: number | null
  signal?: string | null
}

export interface MemberOperateEvent extends Omit<MemberLoopEvent, 'type'> {
  type: RunEventType | 'progress'
  progress?: MemberOperateProgress
  /** With the exit of a tick that left a receipt: what came of it. One that was held back exits with 0 too. */
  outcome?: { status: string; statusLabel: string; text: string }
  /** With the start of a run for one piece of work: the words in which the person gave it. */
  ask?: string
}

export interface MemberOperateProgress {
  kind: 'phase' | 'tool' | 'text' | 'thinking' | (string & {})
  text?: string
  /** Comes instead of `text`: a piece that goes on from the one before. */
  append?: string
  /** The file that the step touched. */
  path?: string
}

/** One tick of a member: the payload that its program leaves, or why it didn't start. */
export interface MemberOperateResult {
  ok: boolean
  status?: string
  mode?: string
  member?: string
  reason?: string
  summary?: string
  receiptPath?: string | null
  receipt_path?: string
  next_command?: string | null
  next_step?: string | null
  needs_user?: unknown
  ask?: unknown
  active_goal?: Record<string, unknown> | null
  agent?: Record<string, unknown> | null
  wake?: Record<string, unknown> | null
  experiment_review_pending?: unknown
  proof_warnings?: unknown
  code?: string
  error?: string
  [detail: string]: unknown
}

/** This computer's part in the work that a business hands out. */
export interface LocalFleetTaskView {
  ok: boolean
  status: string
  code?: string
  error?: string
  /** What can be taken. */
  tasks: {
    taskId: string
    title: string
    description: string
    engine: 'home'
    capability: 'draft'
    needsApproval: boolean
    state?: string
  }[]
  deviceId?: string
  /** A new task that the backend hasn't confirmed. */
  pendingCreation?: { taskId: string; title: string; description: string }
  current?: {
    taskId: string
    title: string
    leaseId?: string
    expiresAt?: string | number
    state: string
    artifactPath?: string
    summary?: string
  }
}
