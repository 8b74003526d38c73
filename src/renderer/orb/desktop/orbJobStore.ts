import { createStore } from 'zustand/vanilla'
import type { OrbTurn } from '../../../lib/orb/desktop/orbTurn'
import type { OrbJob } from '../../../types'
import { perWindow } from '../../frame'

export interface SavedTurn {
  turn: OrbTurn
  /** The words that this turn answers. */
  words: string
  /** Created once per handoff, so that approving it again starts nothing. */
  proposalId: string
}

export type OrbJobStore = ReturnType<typeof createOrbJobStore>

/** Outlives the overlay, but not a reload. */
const createOrbJobStore = () =>
  createStore(() => ({
    /** The jobs on this Mac, of all projects. */
    jobs: [] as OrbJob[],
    /** The evidence of each job's run, by the job's id. */
    runs: {} as Record<string, string[]>,
    /** The last turn for each project and computer. */
    turns: {} as Record<string, SavedTurn>,
    /** The ids of the jobs that the person has dismissed. */
    dismissed: [] as string[],
  }))

export const orbJobStoreOf = perWindow(createOrbJobStore)
