/** What the lanes of ACP agents, Devin and Grok ask of other areas. `src/assembly/slots.ts` says who answers. */
import type { Fields } from '../../base/json/fields'
import type { TurnReply } from '../../chat/turnReply'
import type { EngineNeighbours, McpServer } from '../neighbours'
import type { CloudSeat } from './cloudProject'

export interface AcpNeighbours {
  browser: EngineNeighbours['browser']
  /** Each takes the answer that opened a session, and tells the windows when the catalog has changed. */
  models: {
    recordClaudeLiveModels(session: Fields, adapterVersion: string | null): Promise<unknown>
    recordAntigravityLiveModels(session: Fields): Promise<unknown>
  }
  cloudComputer: {
    /** Never fails. The turn's chat shows how the waking goes. */
    wakeComputer(seat: CloudSeat, turn: Pick<TurnReply, 'tell'>): Promise<{ ok: boolean; error?: string }>
    /** What a Claude session needs to work there and not here. Fails when the tools can't be had. */
    cloudSession(
      seat: CloudSeat,
    ): Promise<{ mcpServers: McpServer[]; env: Record<string, string>; localToolsOff: readonly string[] }>
    withCloudNote(message: string): string
  }
  members: {
    /** In a teammate's room, puts before the person's words who the engine is, and that it can't hand work on. */
    withMemberBriefing(
      message: string,
      turn: { cwd: string; threadId: string; memberSlug?: string },
    ): Promise<{ outboundMessage: string; memberSlug: string | null }>
  }
}
