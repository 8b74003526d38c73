/** What a member's desk asks of other areas. `src/assembly/slots.ts` says who answers. */
import type { Page } from '../../security/pages'
import type { LoopsState } from '../loops/loopsState'
import type { TickWatches } from '../loops/tickWatches'

export interface DeskNeighbours {
  loops: Pick<LoopsState, 'readProjectMemberLoopsState' | 'updateProjectMemberLoopsState'> &
    Pick<TickWatches, 'watchMemberTickIfNeeded'>
  alwaysOn: {
    /** Whether this application's own timer keeps the member working. */
    isMemberAlwaysOnArmed(root: string, slug: string): boolean
    projectMemberAlwaysOnStatus(root: string, slug: string): Promise<{ on?: boolean } | null>
    /** A code says why no run began. */
    runMemberAlwaysOnTick(root: string, slug: string, sender: Page): Promise<{ ok: boolean; code?: string }>
  }
}
