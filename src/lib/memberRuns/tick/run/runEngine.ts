/** The tick's one job for an engine. Every start, a retry too, has a reservation of its own. */
import { setTimeout as pause } from 'node:timers/promises'
import { emitMemberOperateProgress } from '../../activity/progressLines'
import { type AgentResult, createEngineLanes, type LaneRequest } from '../../lanes'
import type { EngineRun } from '../../receipt/agentRecord'
import type { BudgetHold } from '../../spend/spendPolicy'
import type { Agent } from '../command/brain'
import type { TickPlan } from '../plan'
import { liveProofPromptOf } from '../planRecord'
import { type Tick, tellPhase } from '../tick'
import { retryDevin } from './devinRetries'
import { spawnPaid } from './paidRun'
import type { PreparedRun } from './prepareRun'

export async function runEngine(
  tick: Tick,
  plan: TickPlan,
  run: PreparedRun,
): Promise<EngineRun | BudgetHold> {
  const { member, lease, worker } = tick
  const { agent, model } = plan.engine.brain
  const runBase = lease?.lease.run_id ?? `operate_${member}_${Date.now()}`
  const lane = lanesOf(tick, plan, run)[agent]
  let attempts = 0
  const start = (prompt: string, maxWallSeconds: number) =>
    tick.finishFirst(
      spawnPaid(tick, { agent, maxWallSeconds, attemptId: `${runBase}:attempt:${attempts++}` }, limits =>
        lane({ prompt, model, execCwd: run.cwd, ...limits }),
      ),
    )

  const prompt = liveProofPromptOf(tick, plan) ?? run.bootPrompt
  const { maxWallSeconds } = tick.options
  const startedAt = Date.now()
  const first = await start(prompt, maxWallSeconds)
  if ('hold' in first || agent !== 'devin') return first

  const isStopped = () => worker.isStopped() || lease?.isStopped() === true
  return retryDevin(first, {
    prompt,
    env: tick.env,
    secondsLeft: () => maxWallSeconds - Math.ceil((Date.now() - startedAt) / 1000),
    async wait(seconds, why) {
      if (isStopped()) return false
      tellPhase(tick, why)
      // It fails when the person's Stop cuts it short.
      await pause(seconds * 1000, undefined, { signal: lease?.stopSignal }).catch(() => {})
      return !isStopped()
    },
    start,
  })
}

function lanesOf(
  tick: Tick,
  { engine, score }: TickPlan,
  { before }: PreparedRun,
): Record<Agent, (request: LaneRequest) => Promise<AgentResult>> {
  const { root, env, home, appPath, isTrusted, worker, activity, options } = tick
  const { liveProof } = options
  const { brain, codexPlan, fallbackEnv } = engine
  const commitsAhead = (before.inspection?.ok && before.inspection.commits_ahead) || 0
  const lanes = createEngineLanes({
    ...{ root, env, home, appPath, isTrusted, worker },
    onProgress: progress => emitMemberOperateProgress(progress, activity),
  })
  return {
    claude: request =>
      lanes.spawnClaudeAgent({
        ...request,
        claudeBin: options.claudeBin,
        permissionMode: options.permissionMode,
      }),
    cursor: lanes.spawnCursorAgent,
    agy: request => lanes.spawnAntigravityAgent({ ...request, agyBin: options.agyBin, liveProof }),
    grok: request => lanes.spawnGrokAgent({ ...request, grokBin: options.grokBin }),
    nuvro: request => lanes.spawnNuvroAgent({ ...request, qvBin: options.qvBin, fallbackEnv }),
    devin: request =>
      lanes.spawnDevinAgent({
        ...request,
        devinBin: options.devinBin,
        model: brain.devinModel,
        permissionMode: liveProof ? 'auto' : options.devinPermissionMode,
        // Its sessions start slower in a checkout with many unpushed commits.
        setupTimeoutMs: Math.min(120_000, 15_000 + 1000 * commitsAhead),
        liveProof,
      }),
    codex: request =>
      lanes.spawnCodexAgent({
        ...request,
        codexBin: codexPlan?.binary ?? options.codexBin,
        env: codexPlan?.env,
        model: brain.codexModel,
        effort: brain.codexEffort,
        sandbox: liveProof ? 'read-only' : 'workspace-write',
        // A run for the score stays locked in its copy.
        bypassSandbox: !liveProof && !score,
      }),
  }
}
