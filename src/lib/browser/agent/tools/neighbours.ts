import type { ToolCaller } from '../../../security/engineQuestions'

/** What answers the other tools on the browser's control line. `src/assembly/slots.ts` names them. */
export interface AgentToolsNeighbours {
  teamHandoff: { call(name: string, args: unknown, caller: ToolCaller): Promise<unknown> }
  appPanes: { call(args: unknown, caller: ToolCaller): Promise<unknown> }
}
