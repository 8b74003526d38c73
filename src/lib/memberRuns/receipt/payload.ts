/**
 * The record of one tick: its receipt, what is merged into the member's latest file, and what the script prints. Every
 * end of a tick gives the first few fields; which of the others it has depends on how far it came.
 */
import { basename, relative, resolve } from 'node:path'
import type { GitDrift } from '../drift/gitDrift'
import type { RepoSync } from '../drift/repoSync'
import type { AgentRecord } from './agentRecord'
import type { TickEnding } from './tickEnding'

export const OPERATE_SCHEMA = 'nuvro.member_operate.v1'

export type OperateStatus =
  // No engine ran.
  | ('planned' | 'blocked' | 'skipped' | 'waiting' | 'needs_user' | 'deferred' | 'budget_hold')
  // An engine ran.
  | ('operated' | 'live_proof' | 'timed_out' | 'rate_limited')
  // Either.
  | ('stopped' | 'failed')

export interface OperatePayload {
  schema: typeof OPERATE_SCHEMA
  member: string
  mode: 'execute' | 'dry_run'
  /** The script's exit status is 0 exactly then. A tick that is held is ok. */
  ok: boolean
  status: OperateStatus
  reason: string
  /** The two as one code. */
  ending: TickEnding
  receipt_path: string
  started_at: string
  finished_at: string

  live_proof?: boolean
  active_goal?: { id: unknown; title: string; source: unknown } | null
  next_step?: string | null
  proof_target?: string | null
  reflection?: { summary: string }
  self_improvement_proof?: string
  agent?: AgentRecord | null
  repo_sync?: RepoSync
  git_drift?: GitDrift
  git_drift_line?: string
  [detail: string]: unknown
}

export const relativeRepoPath = (root: string, path: string): string =>
  relative(root, resolve(root, path)) || basename(path)
