/** What the person who operates a project has achieved. */

export interface OperatorMemberScorecard {
  schema: 'nuvro.operator_scorecard.v1' | (string & {})
  generatedAt?: string
  workspaceRoot?: string
  project?: string
  date?: string
  operator?: { userId: string; memberId: string; email: string; username: string; displayName: string }
  role?: string
  score: number
  label: string
  stats: {
    reviewedTasks: number
    prooffulReviews: number
    agentLoopsAssisted: number
    commits: number
    receipts: number
    journalLines: number
    totalGoals?: number
    completedGoals?: number
    projectGoals?: number
    completedProjectGoals?: number
  }
  aiToolContributions?: {
    aiAssistedTasks: number
    codexTurns: number
    codexValidations: number
    devinSessions: number
    claudeTurns: number
    cursorTurns: number
    badges: string[]
  }
  goalSummary?: {
    schema: 'nuvro.goal_ingestion_summary.v1' | (string & {})
    generatedAt: string
    workspaceRoot: string
    totals: OperatorGoalStats
    project: OperatorGoalStats
    providers: { codex: OperatorGoalProviderStats; claude: OperatorGoalProviderStats }
  }
  bestMove?: string
  nextMove?: string
  /** Reviewed tasks, commits, the day's log and receipts, each with its source. */
  evidence: { source: string; title?: string; [detail: string]: unknown }[]
  /** Where the card was written. */
  outputPath?: string
  error?: string
}

export interface OperatorGoalStats {
  total: number
  complete: number
  active: number
  paused: number
  open: number
  tokensUsed: number
  updates: number
}

/** The goals that were set in one engine. */
export interface OperatorGoalProviderStats extends OperatorGoalStats {
  provider: 'codex' | 'claude'
  /** The same counts for the project's folder. */
  project: OperatorGoalStats
  /** Newest first; times in milliseconds, 0 when not known. */
  recent: {
    id: string
    threadId: string
    objective: string
    status: string
    tokensUsed: number
    timeUsedSeconds: number
    createdAt: number
    updatedAt: number
    cwd: string
    met?: boolean
    updates?: number
  }[]
  error: string
}

/** Experience points for accepted work. When `ok` is false only the first fields and `error` are there. */
export interface CareerXpProfile {
  ok: boolean
  schema: 'nuvro.career_xp_profile.v1' | (string & {})
  workspaceRoot: string
  error?: string
  generatedAt?: string
  source?: string
  sourceCommand?: string
  /** Read from saved files, since the command-line tool didn't answer. */
  partial?: boolean
  totalXp?: number
  todayXp?: number
  level?: number
  receiptsCount?: number
  workspaceCount?: number
  verifiedWorkspaceCount?: number
  leaderboardEligible?: boolean
  integrityStatus?: string
  integrityNote?: string
  nextLevelProgress?: CareerLevelProgress
  latestAcceptedProof?: {
    label: string
    proof?: string
    xp?: number
    actor?: string
    acceptedAt?: string
    workspaceName?: string
    workspaceRoot?: string
    sourceTaskId?: string
    receiptId?: string
  } | null
  workspaces?: {
    name: string
    workspaceRoot: string
    included: boolean
    totalXp?: number
    todayXp?: number
    integrityStatus?: string
  }[]
}

export interface CareerLevelProgress {
  level?: number
  nextLevel?: number
  currentXp?: number
  requiredXp?: number
  remainingXp?: number
  percent?: number
}

export interface CareerXpSnapshot {
  ok: boolean
  metricLabel?: string
  totalXp: number
  todayXp: number
  level: number
  nextLevelProgress?: CareerLevelProgress
  /** Oldest first. */
  days: CareerXpDay[]
  verifiedWorkspaceCount?: number
  updatedAt?: string | number
  error?: string
}

export interface CareerXpDay {
  date: string
  xp: number
}
