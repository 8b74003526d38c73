/**
 * The engines that a tick can run, a lane for each. The tick makes them once, hands the person's Stop and SIGTERM to
 * `worker.stopWorkerChild`, and starts one lane at a time.
 */
import { type ClaudeRequest, spawnClaudeAgent } from './claudeLane'
import { type CodexRequest, spawnCodexAgent } from './codexLane'
import { type DevinRequest, spawnDevinAgent } from './devinLane'
import type { LaneContext, LaneRequest } from './lane'
import { type NuvroRequest, spawnNuvroAgent } from './nuvroLane'
import {
  type AntigravityRequest,
  type GrokRequest,
  spawnAntigravityAgent,
  spawnCursorAgent,
  spawnGrokAgent,
} from './printLanes'

export { type ActiveWorker, createActiveWorker } from './activeWorker'
export { nuvroFallbackEnv } from './fallbackEnv'
export type { AgentResult, LaneContext, LaneRequest } from './lane'

export const createEngineLanes = (context: LaneContext) => ({
  spawnCodexAgent: (request: CodexRequest) => spawnCodexAgent(context, request),
  spawnClaudeAgent: (request: ClaudeRequest) => spawnClaudeAgent(context, request),
  spawnCursorAgent: (request: LaneRequest) => spawnCursorAgent(context, request),
  spawnAntigravityAgent: (request: AntigravityRequest) => spawnAntigravityAgent(context, request),
  spawnGrokAgent: (request: GrokRequest) => spawnGrokAgent(context, request),
  spawnNuvroAgent: (request: NuvroRequest) => spawnNuvroAgent(context, request),
  spawnDevinAgent: (request: DevinRequest) => spawnDevinAgent(context, request),
})
