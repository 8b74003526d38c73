import type { NativeProblemRun } from '../../../types'

export type Stage = NativeProblemRun['stage']

/** In order: of two copies with the same time, the one further on is newer. */
export const OPEN_STAGES: readonly Stage[] = ['queued', 'building', 'reviewing', 'verifying', 'landing']
const FINAL_STAGES: readonly Stage[] = ['merged', 'blocked', 'stopped']

export const isStage = (value: unknown): value is Stage =>
  [...OPEN_STAGES, ...FINAL_STAGES].includes(value as Stage)

/** Such a run never changes again. */
export const hasEnded = ({ stage }: Pick<NativeProblemRun, 'stage'>): boolean => FINAL_STAGES.includes(stage)
