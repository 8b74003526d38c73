/** What a member's desk asks of other areas. `src/assembly/slots.ts` says who answers. */
import type { Fields } from '../../base/json/fields'
import type { Page } from '../../security/pages'

interface MemberLoopsState {
  /** By slug, as stored. */
  members: Record<string, Fields | undefined>
}

export interface DeskNeighbours {
  loops: {
    readProjectMemberLoopsState(root: string): Promise<MemberLoopsState>
    updateProjectMemberLoopsState(
      root: string,
      change: <State extends MemberLoopsState>(state: State) => Promise<State>,
    ): Promise<unknown>
  }
  alwaysOn: {
    /** Whether this application's own timer keeps the member working. */
    isMemberAlwaysOnArmed(root: string, slug: string): boolean
    projectMemberAlwaysOnStatus(root: string, slug: string): Promise<{ on?: boolean } | null>
    /** A code says why no run began. */
    runMemberAlwaysOnTick(root: string, slug: string, sender: Page): Promise<{ ok: boolean; code?: string }>
  }
}
