/** Devin. Its print mode holds everything back until the turn ends, so real work goes over the Agent Client Protocol. */
import { memberHelperIntro } from '../story/workStory'
import { devinOptions, runDevinAcp } from './devinAcp'
import { findDevinBinary } from './findProgram'
import type { AgentResult, LaneContext, LaneRequest } from './lane'
import { runPrintLane } from './printLanes'

export interface DevinRequest extends LaneRequest {
  devinBin?: string | null
  model: string
  permissionMode: string
  /** For each of the two calls that open a session. */
  setupTimeoutMs?: number
  liveProof?: boolean
}

export async function spawnDevinAgent(context: LaneContext, request: DevinRequest): Promise<AgentResult> {
  const command = await findDevinBinary(context, request.devinBin)
  if (request.liveProof || context.env.TARQUEN_MEMBER_OPERATE_DEVIN_TRANSPORT === 'print') {
    const argsFor = (prompt: string) => [...devinOptions(context, request), '-p', '--', prompt]
    const result = await runPrintLane(context, request, { engine: 'devin', command, argsFor })
    return { ...result, permission_mode: request.permissionMode }
  }
  context.onProgress({ kind: 'phase', text: memberHelperIntro('devin', request.model) })
  return runDevinAcp(context, { ...request, command, cwd: request.execCwd || context.root })
}
