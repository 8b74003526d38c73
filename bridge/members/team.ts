import type {
  ArchivedTeamMember,
  ArchiveProjectMemberResult,
  AutonomyPolicyConfirmation,
  CreateProjectMemberResult,
  HomePlayerStatus,
  LocalFleetTaskView,
  MemberBrain,
  MemberBrainConfig,
  MemberDraftResult,
  MemberDreamPreview,
  MemberDreamReview,
  MemberEngine,
  MemberLifecyclePayload,
  MemberLoopEvent,
  MemberLoopRunResult,
  MemberOperateEvent,
  MemberOperateResult,
  MemberWeek,
  MissionRunOptions,
  NuvroFileSummary,
  NuvroLogEntry,
  ProjectFeatureSummary,
  ProjectMemberAlwaysOnState,
  ProjectMemberContract,
  ProjectMemberLoopStatus,
  ProjectPodsSnapshot,
  ProjectTeamMember,
  Result,
  TeamSuggestionsResult,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

/** A member's address: each member is a folder in its project. */
interface MemberAddress {
  projectPath: string
  slug: string
}

interface ReviewedExperiment {
  experimentId: string
  proof?: string
}

/** The members of a project: who they are, how they are hired and dismissed, their desk and their work. */
export const team = {
  listTeamMembers: bareRequest<string[]>(),
  listFeatures: bareRequest<string[]>(),
  listProjectTeam: request<{ projectPath: string; localOnly: boolean }, ProjectTeamMember[]>().from(
    (projectPath: string, localOnly?: boolean) => ({ projectPath, localOnly: Boolean(localOnly) }),
  ),
  listProjectPods: request<string, ProjectPodsSnapshot>(),
  listProjectFeatures: request<{ projectPath: string }, ProjectFeatureSummary[]>().args('projectPath'),
  listProjectFeatureFiles: request<MemberAddress, NuvroFileSummary[]>().args('projectPath', 'slug'),

  // Hiring and dismissing.
  teamSuggestions: request<{ projectPath: string }, TeamSuggestionsResult>().args('projectPath'),
  draftProjectMember: request<{ projectPath: string; description: string }, MemberDraftResult>(),
  createProjectMember: request<
    { projectPath: string; projectId?: string; contract: ProjectMemberContract },
    CreateProjectMemberResult
  >(),
  renameProjectMember: request<
    MemberLifecyclePayload & { slug: string; name: string },
    Result<{ slug?: string; name?: string }>
  >(),
  previewMemberRemoval: request<
    MemberLifecyclePayload & { slug: string },
    Result<{ tasks?: { id: string; title: string }[] }>
  >().on('tarquen:member-removal-preview'),
  archiveProjectMember: request<
    MemberLifecyclePayload & {
      slug: string
      name?: string
      reason?: string
      taskAction?: 'stop' | 'reassign'
      target?: string
    },
    ArchiveProjectMemberResult
  >(),
  listArchivedMembers: request<
    MemberLifecyclePayload,
    Result<{ members?: ArchivedTeamMember[]; homeHidden?: boolean }>
  >(),
  restoreProjectMember: request<MemberLifecyclePayload & { archiveId: string }, ArchiveProjectMemberResult>(),
  deleteArchivedMember: request<
    MemberLifecyclePayload & { archiveId: string; confirmation: string },
    ArchiveProjectMemberResult
  >(),

  // The desk.
  readProjectMemberDesk: request<
    MemberAddress,
    { content: string | null; files: NuvroFileSummary[]; logs: NuvroLogEntry[]; error?: string }
  >().args('projectPath', 'slug'),
  listProjectMemberFiles: request<MemberAddress, NuvroFileSummary[]>().args('projectPath', 'slug'),
  writeMemberFeedbackInbox: request<
    { projectPath?: string; slug: string; text: string },
    Result<{
      wrote?: boolean
      path?: string
      line?: string
      goalSet?: string
      queued?: boolean
      resumed?: boolean
    }>
  >(),
  getMemberBrains: request<
    { projectPath: string; slugs?: string[] },
    Result<{ brains?: Record<string, MemberBrainConfig>; defaultBrain?: MemberBrain }>
  >().args('projectPath', 'slugs'),
  setMemberBrain: request<
    MemberAddress & { brain: MemberBrainConfig | MemberEngine },
    Result<{ slug?: string; brain?: MemberBrainConfig }>
  >().args('projectPath', 'slug', 'brain'),

  // What a member has learned or tried, for the person to judge.
  prepareMemberDream: request<
    MemberLifecyclePayload & { slug: string },
    Result<{ preview?: MemberDreamPreview }>
  >(),
  reviewMemberDream: request<
    MemberLifecyclePayload & {
      slug: string
      previewId: string
      selectedSources: string[]
      approved: boolean
    },
    Result<{ review?: MemberDreamReview }>
  >(),
  acceptMemberReview: request<
    MemberAddress & ReviewedExperiment & { value?: number },
    Result<{ value?: number; experiment?: { title?: string } }>
  >().from((projectPath: string, slug: string, review: ReviewedExperiment & { value?: number }) => ({
    projectPath,
    slug,
    ...review,
  })),
  discardMemberReview: request<MemberAddress & ReviewedExperiment, Result>().from(
    (projectPath: string, slug: string, review: ReviewedExperiment) => ({ projectPath, slug, ...review }),
  ),

  // Runs.
  lastWeekOfRuns: request<{ projectPath: string }, Record<string, MemberWeek>>().args('projectPath'),
  getProjectMemberLoopStatus: request<
    MemberAddress,
    Result<{ loopStatus?: ProjectMemberLoopStatus | null }>
  >().args('projectPath', 'slug'),
  runMemberLoop: request<MemberAddress & { opts?: MissionRunOptions }, MemberLoopRunResult>()
    .on('tarquen:member-loop-run')
    .args('projectPath', 'slug', 'opts'),
  stopMemberLoop: request<MemberAddress & { runId?: string }, Result>()
    .on('tarquen:member-loop-stop')
    .args('projectPath', 'slug', 'runId'),
  onMemberLoopEvent: event<MemberLoopEvent>(),
  runMemberOperate: request<
    MemberAddress & {
      opts?: {
        execute?: boolean
        agent?: MemberBrain
        model?: string
        maxWallSeconds?: number
        forceWake?: boolean
        /** A single piece of work that comes before the member's own goal. It waits while they are busy. */
        ask?: string
        confirmAutonomyPolicy?: AutonomyPolicyConfirmation
      }
    },
    MemberOperateResult
  >().args('projectPath', 'slug', 'opts'),
  stopMemberOperate: request<MemberAddress & { runId?: string }, Result<{ code?: string; runId?: string }>>()
    .on('tarquen:member-operate-stop')
    .args('projectPath', 'slug', 'runId'),
  getMemberOperateStatus: request<
    MemberAddress & { runId?: string },
    Result<{ running: boolean; runId?: string | null }>
  >().args('projectPath', 'slug', 'runId'),
  onMemberOperateEvent: event<MemberOperateEvent>(),
  setMemberLoopAlwaysOn: request<
    MemberAddress & {
      on: boolean
      intervalMinutes?: number
      dailyCapUsd?: string | number | null
      reservationUsd?: string | number | null
      confirmAutonomyPolicy?: AutonomyPolicyConfirmation
    },
    Result<{ code?: string; state?: ProjectMemberAlwaysOnState | null; agent?: Result<{ note?: string }> }>
  >(),
  setMemberSpendLimit: request<
    MemberAddress & { dailyCapUsd: string | number | null },
    Result<{ dailyCapUsd?: number | null }>
  >(),

  // This computer as a worker for tasks from the cloud.
  getLocalFleetMembership: bareRequest<Result<{ allowed: boolean }>>().on('tarquen:local-fleet-membership'),
  installLocalFleetModel: bareRequest<HomePlayerStatus>().on('tarquen:local-fleet-install'),
  registerLocalFleetDevice: request<{ projectId: string }, LocalFleetTaskView>().on(
    'tarquen:local-fleet-task-register',
  ),
  listLocalFleetTasks: request<{ projectId: string }, LocalFleetTaskView>().on(
    'tarquen:local-fleet-task-list',
  ),
  createLocalFleetTask: request<
    { projectId: string; title?: string; description?: string },
    LocalFleetTaskView
  >().on('tarquen:local-fleet-task-create'),
  runLocalFleetTask: request<{ projectId: string; taskId: string }, LocalFleetTaskView>().on(
    'tarquen:local-fleet-task-run',
  ),
  cancelLocalFleetTask: request<{ projectId: string }, LocalFleetTaskView>().on(
    'tarquen:local-fleet-task-cancel',
  ),
  reconcileLocalFleetTask: request<{ projectId: string; taskId?: string }, LocalFleetTaskView>().on(
    'tarquen:local-fleet-task-reconcile',
  ),
  releaseLocalFleetTask: request<{ projectId: string; taskId?: string }, LocalFleetTaskView>().on(
    'tarquen:local-fleet-task-release',
  ),
}
