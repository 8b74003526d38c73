/** What every lane is given, and the record with which it answers. A lane never rejects. */
import type { MemberBrain, MemberOperateProgress } from '../../../types'
import type { ActiveWorker } from './activeWorker'
import type { CodexUsage } from './codexUsage'

export const LONGEST_OUTPUT = 16_000
export const LONGEST_STDERR = 4000

export interface LaneContext {
  /** The project: an engine works there unless it is given another folder. */
  root: string
  env: NodeJS.ProcessEnv
  home: string
  /** The application folder. */
  appPath: string
  /** The person trusts the project, so its own settings for engines count. */
  isTrusted: boolean
  worker: ActiveWorker
  onProgress(progress: MemberOperateProgress): void
}

export interface LaneRequest {
  prompt: string
  model?: string | null
  maxWallSeconds: number
  /** All that the run may cost, for an engine that can keep to it. Without one nothing limits it. */
  budgetUsd?: number
  execCwd?: string
}

/** The receipt keeps it as `agent`. */
export interface AgentResult {
  engine: MemberBrain | 'nuvro'
  /** Never holds the prompt. */
  command: string
  cwd: string
  model: string | null
  ok: boolean
  status: number | null
  signal: string | null
  timed_out: boolean
  stopped_early?: boolean
  /** No process ever ran, so nothing was spent. */
  start_failed?: true
  elapsed_seconds?: number
  error?: string | null
  startedAt: string
  finishedAt: string
  proof_only_env: true
  output: string
  stderr?: string
  /** Only Claude tells it. Counted tokens are no amount. */
  cost_usd?: number | null

  /** Codex. */
  effort?: string
  sandbox?: string
  bypass_sandbox?: boolean
  modelRejected?: boolean
  usage?: CodexUsage | null

  /** Devin. */
  permission_mode?: string
  transport?: 'acp'

  /** The cloud engine. */
  lane?: 'fast' | 'pro' | 'max'
}

/** Keeps a run from accepting or completing tasks with the command-line tool. */
export const proofOnlyEnv = (env: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  ...env,
  NUVRO_AGENT_PROOF_ONLY: '1',
})

/** Keeps one character too many, so that the receipt can tell of the cut. */
export const appendCapped = (held: string, piece: string, longest = LONGEST_OUTPUT): string =>
  held + piece.slice(0, longest + 1 - held.length)
