import type { AutonomyPolicyConfirmation } from './confirmations'
import type { Result } from './result'
import type { MemberBrain, RunEventType } from './team'

/** Work with an aim of its own that is taken up again and again. */
export interface MissionProjection {
  schema: 'nuvro.mission.v1' | (string & {})
  id: string
  slug?: string | null
  objective: string
  owner?: string | null
  status: 'planning' | 'running' | 'ready' | 'paused' | 'blocked' | 'stopped' | 'complete' | (string & {})
  always_on?: boolean
  /** Such as manual, once, 15m, or a schedule. */
  cadence?: string | null
  runner?: unknown
  lane?: string | null
  verifier?: unknown
  verifier_result?: {
    command?: string | null
    status?: number | null
    passed: boolean
    stdout: string
    stderr: string
  } | null
  stop_condition?: string | null
  task_ids?: string[]
  human_asks?: string[]
  next_action?: string | null
  next_run_at?: string | null
  last_tick_at?: string | null
  receipt_path?: string | null
  proof?: string | null
  created_at?: string | null
  updated_at?: string | null
}

/** How the person wants work to be done, in their own words. */
export interface SteeringProjection {
  schema: 'nuvro.steering.v1' | (string & {})
  id: string
  created_at?: string | null
  source?: 'team_command' | 'member_chat' | 'review_inbox' | 'voice' | (string & {}) | null
  scope?: {
    project?: string | null
    member?: string | null
    mission?: string | null
    surface?: string | null
  } | null
  kind?: 'taste' | 'inspiration' | 'correction' | 'constraint' | 'preference' | (string & {}) | null
  raw?: string | null
  memory?: string[]
  anti_patterns?: string[]
  applies_to?: string[]
  status?: 'active' | 'superseded' | (string & {})
}

/** How long and how often a mission or a member's loop runs. */
export interface MissionRunOptions {
  minutes?: number
  intervalSeconds?: number
  maxTicks?: number
  maxWallSeconds?: number
  cadence?: string
  label?: string
  alive?: boolean
  execute?: boolean
  agent?: MemberBrain
  model?: string
  confirmAutonomyPolicy?: AutonomyPolicyConfirmation
  observed?: unknown
  error?: string
}

export type MissionRunResult = Result<{
  runId?: string
  pid?: number
  code?: string
  /** As they were taken. */
  options?: MissionRunOptions
}>

export type MemberLoopRunResult = Omit<MissionRunResult, 'pid'> & {
  /** Of the loop that is awake already; null while that is starting. */
  pid?: number | null
}

export interface MissionEvent {
  missionId: string
  runId: string
  type: RunEventType
  line: string
  code?: number | null
  signal?: string | null
}

/** A plan worked out from within a document. It reads the project and changes nothing. */
export interface MissionBlockResult {
  ok: boolean
  status?: 'queued' | 'running' | 'done' | 'error' | (string & {})
  stage?: string
  code?: string
  runId?: string
  projectPath?: string
  receiptPath?: string
  output?: string
  error?: string
  durationMs?: number
  appliedDiff?: boolean
  createdAt?: string
  updatedAt?: string
  budget?: {
    maxUsd: number
    actualUsd: number | null
    enforced: boolean
    enforcedBy?: string
    passed: boolean | null
  }
  time?: { maxMs: number; actualMs: number; timedOut: boolean }
  verifier?: {
    status: 'pending' | 'passed' | 'failed' | (string & {})
    command?: string
    readOnly?: boolean
    noWorktreeDiff?: boolean
    noDiffApplied?: boolean
    sourceHeadUnchanged?: boolean
    worktreeCleanedUp?: boolean
  }
  worktree?: { path?: string; disposable?: boolean; sandbox?: string; cleanedUp?: boolean }
}
