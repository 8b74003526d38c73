/** What waking and stopping a member asks of other areas. `src/assembly/slots.ts` says who answers. */
import type { ProjectMemberAlwaysOnState, Result } from '../../../types'
import type { Page } from '../../security/pages'

export interface LoopsNeighbours {
  alwaysOn: {
    /** Sets the member's timer; a new one checks at once. `sender` hears of the runs. */
    armMemberAlwaysOnLoop(root: string, slug: string, sender: Page, intervalMinutes: number): Promise<unknown>
    disarmMemberAlwaysOnLoop(root: string, slug: string): void
    /** Installs or removes the agent that keeps the member working after a quit. `note` tells what is in its way. */
    syncMemberAlwaysOnAgent(
      root: string,
      slug: string,
      wanted: { on: boolean; intervalMinutes?: number },
    ): Promise<Result<{ note?: string }>>
    projectMemberAlwaysOnStatus(root: string, slug: string): Promise<ProjectMemberAlwaysOnState | null>
  }
  tickWatcher: {
    /** From now on, results newer than `initialMtimeMs` are told in the member's desk. */
    watch(member: { root: string; slug: string; initialMtimeMs: number }): unknown
  }
}
