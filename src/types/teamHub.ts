/** The loop that runs a project's team in the background, and what it got done today. */

/** The loop's pause switch. */
export interface TeamHubLoopControlState {
  ok?: boolean
  action?: 'pause' | 'resume' | (string & {})
  paused: boolean
  reason: string
  updatedAt?: string | null
  updatedBy?: string | null
  controlPath?: string
  receiptPath?: string
  /** When each goal's rest ends, in milliseconds since the epoch, by goal line. */
  restingGoals?: Record<string, number>
  error?: string
}

/** The operating system's own timer for the loop. */
export interface TeamHubLaunchAgentStatus {
  ok: boolean
  installed: boolean
  action?: string
  label?: string
  plistPath?: string
  loaded?: boolean
  execute?: boolean
  autonomyConfirmed?: boolean
  maintainCompanyShapeProof?: boolean
  intervalMinutes?: number
  limit?: number
  runAtLoad?: boolean
  /** Timers of workers that nobody needs any more. */
  staleWorkerLaunchAgents?: unknown[]
  staleWorkerLaunchAgentCount?: number
  staleWorkerLaunchAgentCountBefore?: number
  staleWorkerCleanup?: unknown
  removedStaleWorkerLaunchAgentCount?: number
  failedStaleWorkerLaunchAgentCount?: number
  launchctl?: unknown
  /** What keeps the agent from working, for the person. */
  note?: string
  receiptPath?: string
  latestCadenceReceiptPath?: string
  latestCadenceOk?: boolean
  latestCadenceCreatedAt?: string | null
  latestCadenceIntervalMinutes?: number | null
  latestCadenceRunnableCount?: number
  latestCadenceExecutedCount?: number
  latestCadenceSelectedCount?: number
  latestHeartbeatReceiptPath?: string
  latestHeartbeatBlockedCount?: number
  latestHeartbeatBlocker?: string | null
  code?: string
  error?: string
}

export interface TeamLoopPulse {
  state: 'working' | 'idle' | 'stuck' | 'off'
  lastTickAt: string | null
  minutesSinceTick: number | null
  intervalMinutes: number
  lastDidWork: boolean
  executedCount: number
  stuckSince: string | null
  reason: string
  /** A command that would help. */
  fixCommand: string | null
  recentTicks: {
    at: string
    ok: boolean
    executedCount: number
    runnableCount: number
    error?: string | null
  }[]
}

/** Today's counts. With `error` they weren't read and aren't to be shown. */
export interface TeamScoreboard {
  schema: 'nuvro.team_scoreboard.v1' | (string & {})
  error?: string
  day: string
  generatedAt: string
  ticks: number
  completed: number
  failed: number
  /** Only what the person accepted by hand. */
  accepted: number
  /** Some lines weren't counted. */
  scanCapped: boolean
  members: TeamScoreboardMemberCount[]
}

export interface TeamScoreboardMemberCount {
  member: string
  ticks: number
  completed: number
  failed: number
}

/** The whole team right now. */
export interface GmSnapshot {
  schema?: 'tarquen.gm_snapshot.v1' | (string & {})
  error?: string
  generatedAt?: string
  day?: string
  /** Working members first. */
  roster: GmRosterMember[]
  /** Newest first. */
  feed: GmFeedItem[]
  scoreboard: Pick<TeamScoreboard, 'ticks' | 'completed' | 'failed' | 'accepted' | 'scanCapped'> | null
  empty: boolean
}

export interface GmRosterMember {
  slug: string
  name: string
  role: string
  status: 'working' | 'needs_you' | 'blocked' | 'ready'
  workingOn: string | null
  lastActiveAt: string | null
}

export interface GmFeedItem {
  id: string
  member: string
  kind: 'result' | 'failed' | 'ask'
  ok: boolean
  title: string
  content: string
  createdAt: string | null
}
