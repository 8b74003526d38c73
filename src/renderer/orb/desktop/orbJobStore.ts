import { createStore } from 'zustand/vanilla'
import type { OrbTurn } from '../../../lib/orb/desktop/orbTurn'
import type { OrbJob } from '../../../types'
import { perWindow } from '../../frame'

export interface SavedTurn {
  turn: OrbTurn
  /** The person's words that it answers. */
  words: string
  /** Made once for its handoff, so that approving it again starts nothing. */
  proposalId: string
}

export type OrbJobStore = ReturnType<typeof createOrbJobStore>

/** What outlives the overlay, but not the page. */
const createOrbJobStore = () =>
  createStore(() => ({
    /** Those on this Mac, of all projects. */
    jobs: [] as OrbJob[],
    /** What the member's run for a job has to show, by the job's id. */
    runs: {} as Record<string, string[]>,
    /** The last turn for each project and computer. */
    turns: {} as Record<string, SavedTurn>,
    /** The ids of the jobs that the person has put away. */
    dismissed: [] as string[],
  }))

export const orbJobStoreOf = perWindow(createOrbJobStore)
