/** What all steps of a tick share, and how one of them ends it. */
import type { Git } from '../../base/process/git'
import type { MemberActivity } from '../activity/memberActivity'
import { emitMemberOperateProgress } from '../activity/progressLines'
import type { ActiveWorker } from '../lanes'
import type { HandoffRequest } from '../lanes/handoffRequest'
import type { OperateLease } from '../lease/operateLease'
import { OPERATE_SCHEMA, type OperatePayload, relativeRepoPath } from '../receipt/payload'
import { endingOf } from '../receipt/tickEnding'
import type { ScoreStep } from '../score/scoreStep'
import type { RunNuvro } from '../wake/runNuvro'
import type { FinishFirst } from './command/interruption'
import type { OperateOptions } from './command/options'

export interface Tick {
  /** The project's shared checkout. */
  root: string
  member: string
  options: OperateOptions
  handoff: HandoffRequest | null
  mode: OperatePayload['mode']
  /** Neither a dry run nor a live proof: it holds the lease, and its engine gets a worktree. */
  mayWrite: boolean
  startedAt: string
  receiptPath: string
  rerunCommand: string

  env: NodeJS.ProcessEnv
  home: string
  appPath: string
  /** What the project brings along may run: the person trusts its folder. */
  isTrusted: boolean
  git: Git
  runNuvro: RunNuvro
  scoreStep: ScoreStep
  worker: ActiveWorker
  finishFirst: FinishFirst

  /** A tick that may write has these two from its first steps on. */
  lease?: OperateLease
  activity?: MemberActivity
}

export interface TickEnd {
  payload: OperatePayload
  /** For a person at the terminal; empty ones are left out. */
  lines: (string | false | null | undefined)[]
  /** Writes what refers to the receipt. */
  afterReceipt?(): Promise<void>
}

type Outcome = Pick<OperatePayload, 'ok' | 'status' | 'reason'> & Partial<OperatePayload>

export const endTick = (tick: Tick, outcome: Outcome, lines: TickEnd['lines'] = []): TickEnd => {
  const payload = {
    schema: OPERATE_SCHEMA,
    member: tick.member,
    mode: tick.mode,
    started_at: tick.startedAt,
    receipt_path: tick.receiptPath,
    ...outcome,
    finished_at: outcome.finished_at ?? new Date().toISOString(),
  } as const
  return { payload: { ...payload, ending: endingOf(payload).code }, lines }
}

export const tellPhase = ({ activity }: Tick, text: string): void =>
  emitMemberOperateProgress({ kind: 'phase', text }, activity)

export const receiptLine = ({ root, receiptPath }: Tick): string =>
  `Receipt: ${relativeRepoPath(root, receiptPath)}`
