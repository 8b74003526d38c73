/** The records of the team hub model. A field that ends in `Line` or `Label` is shown as it stands. */
import type {
  Backend,
  CurrentOperatorProfile,
  NuvroContext,
  NuvroTurnReceipt,
  Project,
  ProjectFeatureSummary,
  ProjectMemberAlwaysOnState,
  ProjectMemberLoopStatus,
  ProjectTeamMember,
  TaskProjection,
  TaskReview,
  ThreadSummary,
} from '../../../types'

/** Milliseconds since the epoch, or an ISO 8601 text. */
export type TimeValue = number | string | null

/** `needs` waits on a person. */
export type TeamHubRunState = 'running' | 'queued' | 'needs' | 'passed' | 'failed' | 'waiting'
/** What carries a run's goal: a goal text, a task, or nothing. */
export type TeamHubGoalHandle = '/goal' | 'task' | 'manual'
/** What drives a run: a loop, a schedule, or a person. */
export type TeamHubExecutionHandle = '/loop' | 'cron' | 'manual'
export type TeamHubActorKind = 'member' | 'feature' | 'project'
export type TeamHubLoopStage = 'plan' | 'review' | 'do' | 'validate' | 'retry' | 'done' | 'waiting'
export type TeamHubAttentionState = 'quiet' | 'needs_judgment'
export type TeamHubStateSource = 'activity' | 'goal_file' | 'mission' | 'task_projection' | 'manual'
export type TeamHubValidationState = 'passed' | 'failed' | 'pending' | 'missing'
export type TeamHubCoordinationState = 'claimed' | 'delegated' | 'assigned' | 'owned' | 'unassigned'
export type TeamHubLoopReadinessState = 'running' | 'scheduled' | 'ready' | 'blocked' | 'complete' | 'manual'
export type TeamHubPlanReviewState = 'needs_plan' | 'needs_review' | 'approved' | 'running' | 'scheduled'
export type TeamHubLoopExecutionState =
  'run_now' | 'running' | 'scheduled' | 'resting' | 'paused' | 'retry_limited' | 'complete' | 'manual'
export type TeamHubDelegationState = 'ready' | 'blocked' | 'covered' | 'none'
export type TeamHubMemberPerformanceAttributeId =
  'mission' | 'goal' | 'proof' | 'loop' | 'ownership' | 'nuvro'
export type TeamHubSimState = 'Needs you' | 'Blocked' | 'Working' | 'Waiting' | 'Ready' | 'Done'
export type TeamHubSimAction = 'Jump in' | 'Review proof' | 'Unblock'

export type TeamHubProject = Pick<Project, 'id' | 'name' | 'path'>

export interface TeamHubInput {
  /** The projects in view. The task projection is the first one's. */
  projects: readonly TeamHubProject[]
  /** Not read: a chat that is at work comes in through `runs`. */
  threadsByProject?: Record<string, readonly ThreadSummary[]>
  teamByProject?: Record<string, readonly ProjectTeamMember[]>
  featuresByProject?: Record<string, readonly ProjectFeatureSummary[]>
  /** Runs that the projection doesn't know. */
  runs?: readonly TeamHubRunInput[]
  taskProjection?: TaskProjection | null
  currentOperator?: CurrentOperatorProfile | null
  /** What the operator is called while the profile names nobody. */
  defaultPlayerName?: string
  /** Without it, the current time. */
  now?: TimeValue
}

/** A run as its source knows it. Missing fields are worked out from the task and the receipt. */
export interface TeamHubRunInput {
  id: string
  title: string
  projectId: string
  threadId?: string
  backend?: Backend
  state?: TeamHubRunState
  /** Its `teamMember` or `feature` chooses the actor. */
  context?: NuvroContext
  taskId?: string
  taskTitle?: string
  goal?: string
  /** One line on the next step. */
  detail?: string
  startedAt?: TimeValue
  lastMovedAt?: TimeValue
  missionAlwaysOn?: boolean
  longTerm?: boolean
  loop?: boolean
  cron?: boolean
  /** The cadence as it was written. */
  schedule?: string | null
  nextRunAt?: TimeValue
  loopStage?: TeamHubLoopStage
  stateSource?: TeamHubStateSource
  receipt?: NuvroTurnReceipt | null
  review?: TaskReview | null
}

export interface TeamHubModel {
  summary: string
  /** The summary, then the five most urgent runs. */
  quickRead: string[]
  gmMode: TeamHubGmMode
  /** Members first, then others as their runs appear. */
  actors: TeamHubActor[]
  /** One for each actor; those that need judgment first. */
  rooms: TeamHubRoom[]
  /** One for each project and goal. */
  goalPackets: TeamHubGoalPacket[]
  /** One for each packet. */
  loopExecutions: TeamHubLoopExecution[]
  /** Most urgent first. */
  runs: TeamHubRun[]
}

export interface TeamHubRun {
  id: string
  title: string
  projectId: string
  actorId: string
  actorLabel: string
  state: TeamHubRunState
  backendLabel: string
  detail?: string
  startedAt?: TimeValue
  lastMovedAt?: TimeValue
  missionAlwaysOn?: boolean
  goalHandle: TeamHubGoalHandle
  executionHandle: TeamHubExecutionHandle
  loopStage: TeamHubLoopStage
  goalLine: string
  sourceLabel: string
  nextRunAt?: TimeValue
  scheduleLine: string
  retryCount: number | null
  retryLimit: number | null
  validation: TeamHubValidation
  coordination: TeamHubCoordination
  attention: TeamHubAttentionState
  humanLine: string
  quickLine: string
  filmRoom: TeamHubFilmRoom
  receiptPath?: string
}

export interface TeamHubValidation {
  state: TeamHubValidationState
  label: string
  detail: string
  score?: number | null
  reward?: number | null
}

/** Who holds the work. */
export interface TeamHubCoordination {
  state: TeamHubCoordinationState
  line: string
  detail: string
}

/** A run's evidence, for the person who looks back at it. */
export interface TeamHubFilmRoom {
  status: TeamHubValidationState
  artifactKind: 'diff' | 'output' | 'receipt' | 'none'
  artifactExcerpt: string
  artifactRef: string
  replayLines: string[]
  transcriptLine: string
  receiptLine: string
  validatorLine: string
  tasteLine: string
  testsLine: string
  riskLine: string
  nextMove: string
}

/** What actors, rooms and rows carry over from a member. */
export type TeamHubMemberTraits = Partial<
  Pick<
    ProjectTeamMember,
    'source' | 'engine' | 'currentGoal' | 'mission' | 'canRead' | 'canPlan' | 'canExecute' | 'canApprove'
  >
> & { alwaysOn?: ProjectMemberAlwaysOnState | null }

/** Gets the credit for runs. */
export interface TeamHubActor extends TeamHubMemberTraits {
  /** `member:<project>:<slug>`, `feature:<project>:<slug>` or `project:<project>`. */
  id: string
  kind: TeamHubActorKind
  projectId: string
  label: string
  detail: string
  runIds: string[]
  loopStatus?: ProjectMemberLoopStatus | null
}

/** An actor's runs, rolled up. */
export interface TeamHubRoom extends TeamHubActor {
  /** `room:<actor id>`. */
  id: string
  actorId: string
  goalLines: string[]
  loopStages: TeamHubLoopStage[]
  loopReadiness: TeamHubLoopReadiness
  coordination: TeamHubCoordination
  attention: TeamHubAttentionState
  pulse: TeamHubMemberPulse
  performance: TeamHubMemberPerformanceRating
  quickLine: string
}

export interface TeamHubMemberPulse {
  missionLine: string
  workingOnLine: string
  nowLine: string
  needsLine: string
  authorityLine: string
  lastMovedLine: string
  roleLine: string
  longTermGoalLine: string
  currentWorkLine: string
  nextMoveLine: string
  unlockLine: string
  proofLine: string
  steeringLine: string
  needsUser: boolean
}

/** Scores lie between 40 and 99. */
export interface TeamHubMemberPerformanceRating {
  overall: number
  label: string
  trendLine: string
  nextImprovement: string
  attributes: TeamHubMemberPerformanceAttribute[]
}

export interface TeamHubMemberPerformanceAttribute {
  id: TeamHubMemberPerformanceAttributeId
  label: string
  score: number
  line: string
}

export interface TeamHubLoopReadiness {
  state: TeamHubLoopReadinessState
  label: string
  nextCheckLine: string
  cadenceLine: string
  escalationLine: string
}

/** All runs toward one goal: where it stands and what it needs from the person. */
export interface TeamHubGoalPacket {
  id: string
  projectId: string
  ownerActorId: string
  goalLine: string
  sourceLabel: string
  nextAction: string
  decisionLine: string
  riskLine: string
  contextLine: string
  coordination: TeamHubCoordination
  lineup: TeamHubLineup
  delegationPlan: TeamHubDelegationPlan
  planReview: TeamHubPlanReview
  nextRunAt?: TimeValue
  scheduleLine: string
  retryCount: number | null
  retryLimit: number | null
  retryLine: string
  loopStage: TeamHubLoopStage
  proofState: TeamHubValidationState
  proofLine: string
  filmRoom: TeamHubFilmRoom
  attention: TeamHubAttentionState
  runIds: string[]
}

export interface TeamHubLineup {
  actorCount: number
  runCount: number
  label: string
  splitLine: string
  memberLines: string[]
}

export interface TeamHubDelegationPlan {
  state: TeamHubDelegationState
  line: string
  actionLabel: string
  /** None until the plan is ready. */
  tasks: TeamHubDelegationTask[]
}

export interface TeamHubDelegationTask {
  id: string
  projectId: string
  title: string
  owner: string
  ownerLabel: string
  via: 'local' | 'tuskel'
  tag: string
  note: string
  reasonLine: string
}

export interface TeamHubPlanReview {
  state: TeamHubPlanReviewState
  planLine: string
  reviewLine: string
  humanLine: string
  approvalRequired: boolean
}

/** What the loop does about one goal. It acts on those that are `run_now`. */
export interface TeamHubLoopExecution {
  id: string
  projectId: string
  ownerActorId: string
  state: TeamHubLoopExecutionState
  label: string
  /** The instruction that a member gets. */
  commandText: string
  goalLine: string
  reasonLine: string
  guardrailLine: string
  nextCheckLine: string
  runIds: string[]
}

/** The project as a sports franchise that the signed-in person runs. */
export interface TeamHubGmMode {
  title: string
  franchiseName: string
  ownerLine: string
  morningLoopLine: string
  morningLoopDetailLine: string
  missionLine: string
  missionDetailLine: string
  xpCardLine: string
  scoreMovementLine: string
  scoreboardLine: string
  seasonLine: string
  rosterLine: string
  rosterReadinessLines: string[]
  receiptNeededLine: string
  nextPlay: TeamHubGmModePlay | null
  secondaryPlays: TeamHubGmModePlay[]
  emptyLine: string
}

export interface TeamHubGmModePlay {
  id: string
  title: string
  sourceLabel: string
  stageLabel: string
  memberLabel: string
  memberActorId: string | null
  runIds: string[]
  actionLabel: string
  proofLine: string
  winCondition: string
  tone: 'review' | 'live' | 'quiet'
}

/** A room as one row of the board. */
export interface TeamHubSimRow extends TeamHubMemberTraits {
  actorId: string
  actorKind: TeamHubActorKind
  projectId: string
  member: string
  detail?: string
  lastSeenAt?: string | null
  workingSince?: number | null
  loopReadiness: TeamHubLoopReadinessState
  goal: string
  now: string
  proof: string
  contract: string
  state: TeamHubSimState
  wake: string
  action: TeamHubSimAction
  runIds: string[]
  cycleStage: TeamHubLoopStage | null
  cycleLabel: string | null
  needsReview: boolean
  reviewGate: TeamHubMemberReviewGate | null
  merge?: MemberMergeInput | null
}

export type MemberMergeInput = NonNullable<ProjectMemberLoopStatus['merge']>

/** An experiment that waits for the person to accept or discard it. */
export interface TeamHubMemberReviewGate {
  memberSlug: string
  experimentId: string
  /** From 1 to 5. */
  suggestedValue: number
  headline: string
  proofHint: string
}

export type TeamHubCommandIntentKind =
  'new_goal' | 'goal_update' | 'inspiration' | 'steering_note' | 'taste_correction' | 'task' | 'decision'

/** What is selected while the person types into the hub. */
export interface TeamHubCommandContext {
  activeGoal?: string | null
  activeMember?: string | null
  activeFeature?: string | null
}

export interface TeamHubCommandIntent {
  kind: TeamHubCommandIntentKind
  label: string
  route: 'goal' | 'member_room' | 'proof' | 'human_call'
  confidence: number
  summary: string
  commandSource?: '/goal' | 'goal_text'
}

export interface TeamHubTaskCapture {
  title: string
  tag: string
  note: string
  prompt: string
}
