/** What the steps of one daily run share. */
import type { AmbientLearning } from '../learning/learningStore'
import type { JudgeVerdict } from '../service/judge/tier'
import type { NoiseScorer } from './noiseScore'
import type { JudgeInput } from './replay'

export type JudgeAnswer = JudgeVerdict & { usage?: { cost?: number | null } | null }

export interface TuningJudge {
  backend?: string
  enabled?: boolean
  supportsWording?: boolean
  judge(input: JudgeInput & { wordingId: string }): Promise<JudgeAnswer>
}

export interface AmbientDailyNeeds {
  root: string
  learning: Pick<AmbientLearning, 'state' | 'labels' | 'applyDaily'>
  judge?: TuningJudge
  /** The judge's instructions by id, in the order of trial. */
  wordings: Readonly<Record<string, string>>
  /** Whether ambient mode is anything but idle. */
  isActive(): boolean
  noiseScore?: NoiseScorer
  now?: () => number
  /** May end early once `signal` is aborted. */
  sleep?(ms: number, signal: AbortSignal): Promise<void>
}

export interface Run
  extends Pick<AmbientDailyNeeds, 'root' | 'learning' | 'judge' | 'wordings' | 'noiseScore'> {
  /** The local day on which it began. */
  date: string
  now(): number
  /** Throws `Deferred` when the run must stop for a session. So does `wait`. */
  giveWay(): void
  /** Aborted when a session wants to start, for a long step. */
  signal: AbortSignal
  wait(ms: number): Promise<void>
}

/** Ends a run without a row or a saved change. */
export class Deferred extends Error {}
