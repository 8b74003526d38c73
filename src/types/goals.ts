/** The engine that owns a chat's goal. */
export type GoalProvider = 'codex' | 'claude'

/** A goal that an engine keeps working towards, also after its reply has ended. */
export interface CodexThreadGoal {
  /** The engine's thread, not the chat. */
  threadId: string
  objective: string
  status: 'active' | 'complete' | 'blocked' | 'paused' | 'budgetLimited' | 'usageLimited' | (string & {})
  provider?: GoalProvider
  tokenBudget?: number | null
  tokensUsed?: number
  timeUsedSeconds?: number
  /** Seconds since the epoch; from 10^12 on, as older chats hold them, milliseconds. */
  createdAt?: number
  /** As `createdAt`. */
  updatedAt?: number
}
