/** What a member's desk asks of other areas. `src/assembly/slots.ts` says who answers. */
import type { Message } from '../../../types'
import type { Fields } from '../../base/json/fields'
import type { Page } from '../../security/pages'

interface MemberLoopsState {
  /** By slug, as stored. */
  members: Record<string, Fields | undefined>
}

export interface TickLine {
  statusLabel?: string
  text?: string
  blockedReason?: string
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
  /** How a run is put into words. */
  story: {
    /** Empty for a receipt that shows no work. */
    memberTickReceiptFingerprint(receipt: Fields): string
    /** Null when there is nothing new to tell. */
    memberTickChatMessage(
      receipt: Fields,
      told?: { previousBlockedReason: string; previousText: string; recentTicks: TickLine[] },
    ): TickLine | null
    memberTickRecentSincePerson(messages: readonly Message[]): TickLine[]
    memberDeskBackfillAllowed(messages: readonly Message[], receiptTime: number): boolean
    /** `latest` is the record of the member's latest run. */
    adoptReplyAsGoal(reply: {
      root: string
      slug: string
      text: string
      latest: unknown
    }): Promise<{ adopted: boolean; title?: string }>
  }
}
