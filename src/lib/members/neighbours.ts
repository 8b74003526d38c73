/** What the team asks of other areas. `src/assembly/slots.ts` says who answers. */
import type { ProjectMemberAlwaysOnState, Result } from '../../types'
import type { MemberReaders } from '../projects/projectTeam'
import type { Page } from '../security/pages'

export interface MembersNeighbours {
  runs: {
    /** Of any kind, in this application. */
    hasMemberRun(root: string, slug: string): boolean
    /** Tells whatever the member does to end, and doesn't wait for that. */
    stopMemberLoopProcess(root: string, slug: string): Promise<Result>
    ensureMemberTickWatchesForProject(root: string): Promise<unknown>
    projectMemberLoopStatus: MemberReaders['projectMemberLoopStatus']
  }
  alwaysOn: {
    /** Sets the timers of the members who keep working. `sender` hears of their runs. */
    rearmProjectMemberAlwaysOnLoops(root: string, sender?: Page): Promise<unknown>
    projectMemberAlwaysOnStatus(root: string, slug: string): Promise<ProjectMemberAlwaysOnState | null>
    /** Clears the member's timer, then stores its switch as off; the rest of its record stays. */
    switchOff(root: string, slug: string): Promise<unknown>
  }
  homePlayer: {
    stopWarmProcess(): Promise<unknown>
  }
}
