import type {
  AutonomyPolicyConfirmation,
  GmSnapshot,
  Result,
  TeamHubLaunchAgentStatus,
  TeamHubLoopControlState,
  TeamLoopPulse,
  TeamScoreboard,
} from '../../src/types'
import { request } from '../kinds'

/** A request that lets members work by themselves. It contains the person's confirmation. */
interface Autonomous {
  projectPath: string
  confirmAutonomyPolicy?: AutonomyPolicyConfirmation
}

interface Passes {
  mode?: string
  runnableCount?: number
  selectedCount?: number
  executedCount?: number
  failedActions?: Record<string, unknown>[]
  skippedActions?: Record<string, unknown>[]
  /** True if another pass was running, so this one only looked and started nothing. */
  isBusy?: boolean
  receiptPath?: string
}

/** All members of a project together: how they are doing, and the loop that wakes them in turn. */
export const teamHub = {
  getTeamLoopPulse: request<string, TeamLoopPulse | { ok: false; error: string }>(),
  getTeamScoreboard: request<{ projectPath: string }, TeamScoreboard>().args('projectPath'),
  getGmSnapshot: request<{ projectPath: string }, GmSnapshot>().on('tarquen:gm-snapshot').args('projectPath'),
  readTeamCommanderSupervisor: request<
    { projectPath: string },
    Result<{ supervisor?: Record<string, unknown> | null; path?: string }>
  >().args('projectPath'),
  writeTeamCommanderSupervisor: request<
    { projectPath: string; projectId?: string; supervisor: Record<string, unknown> | null },
    Result<{ path?: string }>
  >(),

  getTeamHubLoopControl: request<{ projectPath: string }, TeamHubLoopControlState>().args('projectPath'),
  setTeamHubLoopControl: request<
    { projectPath: string; action: 'pause' | 'resume'; reason?: string; actor?: string },
    TeamHubLoopControlState
  >(),
  runTeamHubLoopOnce: request<
    Autonomous & { execute?: boolean; limit?: number },
    Result<
      Passes & {
        actions?: Record<string, unknown>[]
        skipped?: Record<string, unknown>[]
        candidateReport?: Record<string, unknown>[]
      }
    >
  >(),
  runTeamHubLoopCadence: request<
    Autonomous & { execute?: boolean; ticks?: number; limit?: number; intervalMinutes?: number },
    Result<
      Passes & {
        ticks?: number
        ticksRequested?: number
        intervalMinutes?: number
        ticksSummary?: Record<string, unknown>[]
      }
    >
  >(),

  // Running the loop in the background, for some minutes or until it is stopped.
  startTeamHubLoopDuration: request<
    Autonomous & {
      execute?: boolean
      mode?: 'minutes' | 'infinity'
      infinite?: boolean
      minutes?: number
      limit?: number
      intervalMinutes?: number
    },
    Result<{
      mode?: string
      infinite?: boolean
      minutes?: number
      ticks?: number
      intervalMinutes?: number
      executedCount?: number
      receiptPath?: string
      pid?: number
      stdoutPath?: string
      stderrPath?: string
    }>
  >(),
  getTeamHubLoopDurationStatus: request<
    { projectPath: string },
    Result<{
      found?: boolean
      running?: boolean
      infinite?: boolean
      minutes?: number
      ticks?: number
      intervalMinutes?: number
      pid?: number | null
      receiptPath?: string | null
      cadenceReceiptPath?: string | null
      cadenceOk?: boolean | null
      cadenceTicks?: number
      cadenceExecutedCount?: number
      cadenceRunnableCount?: number
      stdoutTail?: string
      stderrTail?: string
    }>
  >().args('projectPath'),
  stopTeamHubLoopDuration: request<
    { projectPath: string },
    Result<{
      stopped?: boolean
      found?: boolean
      runningBefore?: boolean
      signal?: string | null
      pid?: number | null
      receiptPath?: string
      startReceiptPath?: string | null
      cadenceReceiptPath?: string | null
    }>
  >().args('projectPath'),

  // Running the loop as a job of the operating system, which continues without the application.
  getTeamHubLaunchAgentStatus: request<{ projectPath: string }, TeamHubLaunchAgentStatus>().args(
    'projectPath',
  ),
  installTeamHubLaunchAgent: request<
    Autonomous & { intervalMinutes?: number; limit?: number; runAtLoad?: boolean },
    TeamHubLaunchAgentStatus
  >(),
  loadTeamHubLaunchAgent: request<Autonomous, TeamHubLaunchAgentStatus>(),
  unloadTeamHubLaunchAgent: request<Autonomous, TeamHubLaunchAgentStatus>(),
  cleanupStaleTeamHubWorkerLaunchAgents: request<Autonomous, TeamHubLaunchAgentStatus>(),
}
