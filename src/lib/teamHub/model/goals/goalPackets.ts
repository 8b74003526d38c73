/** Folds the runs toward each goal into one packet, so that one decision comes back to the person. */

import { firstBy, groupBy, sortedBy, unique } from '../../../base/lists'
import { coordinationForRuns } from '../runs/coordination'
import { attentionForRuns, awaitsProof, hasFailed, hasPassed, nextDueRun } from '../runs/runFacts'
import { executionHandleLabel, goalHandleLabel, loopStageLabel } from '../shared/labels'
import { attentionRank, loopStageRank, proofRank, stateRank } from '../shared/ranks'
import { clipPacketLine } from '../shared/text'
import type { TeamHubGoalPacket, TeamHubRun } from '../types'
import { delegationPlanForPacket, lineupForRuns } from './delegation'
import { decisionLineForPacket, type GoalRuns, planReviewForPacket } from './planReview'

/** A goal is named after the first of these sources that it has. */
const GOAL_SOURCES = [
  { source: 'mission', label: 'Mission goal' },
  { source: 'live activity', label: 'Active goal' },
  { source: 'task projection', label: 'Task goal' },
  { source: 'goal file', label: 'Goal file' },
]

export function buildGoalPackets(runs: TeamHubRun[]): TeamHubGoalPacket[] {
  const goals = groupBy(runs, run => `${run.projectId}:${run.goalLine}`)
  return sortedBy(
    Array.from(goals, ([key, runs]) => goalPacket(key, runs)),
    packet => attentionRank(packet.attention),
    packet => proofRank(packet.proofState),
    packet => loopStageRank(packet.loopStage),
  )
}

function goalPacket(key: string, runs: TeamHubRun[]): TeamHubGoalPacket {
  const primary = firstBy(runs, run => stateRank(run.state))!
  const proof = runs.find(hasFailed) ?? runs.find(awaitsProof) ?? runs.find(hasPassed) ?? primary
  const scheduled = nextDueRun(runs) ?? runs.find(run => run.executionHandle === 'cron')
  const goal: GoalRuns = { runs, primary, proof, attention: attentionForRuns(runs) }
  const planReview = planReviewForPacket(goal)
  const lineup = lineupForRuns(runs)
  const { retryCount, retryLimit, retryLine } = retryBudgetForRuns(runs)
  return {
    id: `goal:${key}`,
    projectId: primary.projectId,
    ownerActorId: primary.actorId,
    goalLine: primary.goalLine,
    sourceLabel: goalPacketSourceLabel(runs),
    nextAction: primary.title,
    decisionLine: decisionLineForPacket(goal),
    riskLine: riskLineForPacket(proof),
    contextLine: contextLineForPacket(runs),
    coordination: coordinationForRuns(runs),
    lineup,
    delegationPlan: delegationPlanForPacket(goal, planReview, lineup),
    planReview,
    nextRunAt: scheduled?.nextRunAt ?? null,
    scheduleLine: (scheduled ?? primary).scheduleLine,
    retryCount,
    retryLimit,
    retryLine,
    loopStage: primary.loopStage,
    proofState: proof.validation.state,
    proofLine: proof.validation.detail,
    filmRoom: proof.filmRoom,
    attention: goal.attention,
    runIds: runs.map(run => run.id),
  }
}

const goalPacketSourceLabel = (runs: TeamHubRun[]) =>
  GOAL_SOURCES.find(({ source }) => runs.some(run => run.sourceLabel === source))?.label ?? 'Manual goal'

function riskLineForPacket({ validation: { state, detail } }: TeamHubRun): string {
  if (state === 'failed') return `High risk: ${clipPacketLine(detail, 150)}`
  if (state === 'passed') return `Low risk: ${clipPacketLine(detail, 150)}`
  return state === 'pending'
    ? 'Risk pending: proof is still being produced.'
    : 'Risk unknown: no proof attached.'
}

function contextLineForPacket(runs: TeamHubRun[]): string {
  const listed = (labelOf: (run: TeamHubRun) => string) => unique(runs.map(labelOf)).join(', ')
  const sources = listed(run => run.sourceLabel)
  const goals = listed(run => goalHandleLabel(run.goalHandle))
  const drivers = listed(run => executionHandleLabel(run.executionHandle))
  const stages = listed(run => loopStageLabel(run.loopStage))
  return `${sources} · ${goals} via ${drivers} · ${stages}${runs.length > 1 ? ` · ${runs.length} runs` : ''}`
}

/** The most retries that any run has used, against the tightest limit. */
function retryBudgetForRuns(
  runs: TeamHubRun[],
): Pick<TeamHubGoalPacket, 'retryCount' | 'retryLimit' | 'retryLine'> {
  const used =
    firstBy(
      runs.map(run => run.retryCount).filter(count => count !== null),
      count => -count,
    ) ?? null
  const retryLimit =
    firstBy(
      runs.map(run => run.retryLimit).filter(limit => limit !== null),
      limit => limit,
    ) ?? null
  if (retryLimit !== null)
    return { retryCount: used ?? 0, retryLimit, retryLine: `Retry budget: ${used ?? 0}/${retryLimit}` }
  return {
    retryCount: used,
    retryLimit,
    retryLine: used === null ? 'Retry budget: not set' : `Retry budget: ${used} used`,
  }
}
