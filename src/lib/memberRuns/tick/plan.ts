/** What a tick has learnt before its engine starts: the wake's answer, its target, and whatever holds it. */
import type { Fields } from '../../base/json/fields'
import { scriptPathIn } from '../../base/process/scriptLauncher'
import { type ProviderWall, providerWallFor } from '../failures/providerWall'
import { receiptEvidence } from '../projectPaths'
import { memberCloudPromptLines } from '../prompt/cloudLines'
import { readLatest } from '../receipt/writePayload'
import type { ScoreSelection } from '../score/scoreStep'
import { missionTargetsFromText } from '../target/missionTargets'
import { readTargetBackoff, selectOperateTarget, type TargetSelection } from '../target/targetRotation'
import { type DirtyBypass, evaluateRoutineDirtyBypass } from '../wake/dirtyBypass'
import { type ToolRun, wakeArgs } from '../wake/runNuvro'
import {
  type ForcedWake,
  judgeWake,
  readWake,
  resolveDirtyScopeWake,
  type WakeVerdict,
} from '../wake/wakeDecision'
import { deriveWakePlan, type WakePlan } from '../wake/wakePlan'
import type { Isolation } from '../worktree/prepareWorktree'
import type { EngineChoice } from './engineChoice'
import { readMemberFile } from './memberFiles'
import type { Tick } from './tick'

export interface TickPlan {
  engine: EngineChoice
  /** The member's latest file, before this tick wrote to it. */
  previous: Fields
  missionText: string
  /** Null when it was skipped. */
  prime: ToolRun | null
  wake: ToolRun
  /** The receipt that the wake says it has written. */
  wakeReceipt: ReturnType<typeof receiptEvidence>
  /** Null unless the wake said wait. */
  bypass: DirtyBypass | null
  verdict: WakeVerdict
  wall: ProviderWall | null
  goal: WakePlan
  selection: TargetSelection
  /** Only for a member that works on the product score. */
  score: ScoreSelection | null
  cloudLines: string[]

  worktree: Extract<Isolation, { ok: true }> | null
  forcedWake: ForcedWake | null
}

export async function planTick(tick: Tick, engine: EngineChoice): Promise<TickPlan> {
  const { root, member, options, handoff, mayWrite, runNuvro } = tick
  const prime = options.noPrime
    ? null
    : await runNuvro('goal-from-mission', ['member', 'goal-from-mission', member, '--json'])
  const wake = await runNuvro('wake', wakeArgs(member, options.force))
  const { answer, decision, reason, receiptPath } = readWake(wake)
  const previous = await readLatest(root, member)
  const missionText = await readMemberFile(root, member, 'MISSION.md')

  const goal = deriveWakePlan(answer, member)
  const score =
    options.liveProof || handoff ? null : await tick.scoreStep.selectProductScore({ root, missionText })
  const bypass =
    decision === 'wait'
      ? await evaluateRoutineDirtyBypass(tick.git, { member, reason, root, wakeJson: answer })
      : null
  return {
    engine,
    previous,
    missionText,
    prime,
    wake,
    wakeReceipt: receiptEvidence(root, receiptPath),
    bypass,
    verdict: judgeWake({
      primeJson: prime?.json,
      wake,
      isBypassed: bypass?.allow === true,
      mayWrite,
      hasHandoff: handoff !== null,
      lacksScoreTarget: score !== null && !score.line,
    }),
    wall: mayWrite && !engine.fallbackEnv ? providerWallFor(engine.brain.agent, previous) : null,
    goal,
    selection: score?.selection ?? targetFor(member, { goal, previous, missionText }),
    score,
    cloudLines: await memberCloudPromptLines(member, root, scriptPathIn(tick.appPath, 'member-cloud')),
    worktree: null,
    forcedWake: null,
  }
}

/** Once the member has a worktree, its uncommitted files in the shared checkout no longer matter. */
export async function withForcedWake({ runNuvro, member }: Tick, plan: TickPlan): Promise<TickPlan> {
  const forcedWake = await resolveDirtyScopeWake(runNuvro, member)
  if (!forcedWake.actionable) return { ...plan, forcedWake }
  const goal = deriveWakePlan(forcedWake.json, member)
  return {
    ...plan,
    forcedWake,
    goal,
    selection: plan.score?.selection ?? targetFor(member, { ...plan, goal }),
  }
}

/** The line is chosen again against the source that the engine will really edit. */
export async function withScoreOfCopy(tick: Tick, plan: TickPlan, copy: string): Promise<TickPlan> {
  const { missionText } = plan
  const request = { root: copy, baselineRoot: tick.root, missionText }
  const score = plan.score && (await tick.scoreStep.selectProductScore(request))
  return score ? { ...plan, score, selection: score.selection } : plan
}

function targetFor(
  member: string,
  plan: Pick<TickPlan, 'goal' | 'previous' | 'missionText'>,
): TargetSelection {
  const { goal, previous, missionText } = plan
  const candidates = [
    { target: goal.proposedNextStep, priority: 3 },
    { target: goal.goalTitle, priority: 2 },
    { target: goal.proofTarget, priority: 2 },
    { target: goal.boardPick, priority: 1 },
  ]
  return selectOperateTarget(
    member,
    candidates,
    readTargetBackoff(previous),
    missionTargetsFromText(missionText),
  )
}
