/** Who is on a goal, and whether a next step should be handed to somebody. */

import { unique } from '../../../base/lists'
import { actorSlug, isMemberId } from '../actors'
import { coordinationForRuns } from '../runs/coordination'
import { hasPassed, isActive } from '../runs/runFacts'
import { loopStageLabel } from '../shared/labels'
import { clipPacketLine, goalCopyForCommand, humanizeSlug, namesPreview, withoutLeadIn } from '../shared/text'
import type {
  TeamHubDelegationPlan,
  TeamHubDelegationTask,
  TeamHubLineup,
  TeamHubPlanReview,
  TeamHubRun,
} from '../types'
import type { GoalRuns } from './planReview'

export function lineupForRuns(runs: TeamHubRun[]): TeamHubLineup {
  const names = unique(runs.map(run => run.actorLabel))
  const isSolo = names.length <= 1
  return {
    actorCount: names.length,
    runCount: runs.length,
    label: isSolo ? 'Solo packet' : `${names.length} member lineup`,
    splitLine: isSolo
      ? `${names[0] ?? 'Team'} owns this goal packet.`
      : `${namesPreview(names, 3)} moving one goal; one decision packet returns to you.`,
    memberLines: names.slice(0, 4).map(name => {
      const own = runs.filter(run => run.actorLabel === name)
      return `${name}: ${unique(own.map(run => loopStageLabel(run.loopStage))).join(', ')} · ${coordinationForRuns(own).line}`
    }),
  }
}

export function delegationPlanForPacket(
  { runs, primary, proof }: GoalRuns,
  planReview: TeamHubPlanReview,
  lineup: TeamHubLineup,
): TeamHubDelegationPlan {
  if (planReview.approvalRequired) {
    return {
      state: 'blocked',
      line: 'Delegation paused until the quality call is made.',
      actionLabel: 'Review first',
      tasks: [],
    }
  }
  if (hasPassed(proof) || primary.loopStage === 'done')
    return covered('Covered', 'No new split needed; proof is already attached.')
  if (runs.some(isActive))
    return covered(
      'In motion',
      `${lineup.label}: work is already moving; wait for proof before another split.`,
    )
  if (lineup.actorCount > 1) return covered('Lineup set', `${lineup.label}: member split already exists.`)
  if (['claimed', 'delegated', 'assigned'].includes(primary.coordination.state)) {
    return covered('Assigned', `${primary.coordination.line}; no duplicate split needed.`)
  }
  if (primary.executionHandle === 'cron' && primary.nextRunAt)
    return covered('Scheduled', 'Scheduled loop already owns the next check.')
  const task = delegationTask(primary, planReview)
  return { state: 'ready', line: task.reasonLine, actionLabel: 'Delegate next', tasks: [task] }
}

const covered = (actionLabel: string, line: string): TeamHubDelegationPlan => ({
  state: 'covered',
  line,
  actionLabel,
  tasks: [],
})

function delegationTask(run: TeamHubRun, { planLine, reviewLine }: TeamHubPlanReview): TeamHubDelegationTask {
  const goal = goalCopyForCommand(run.goalLine)
  return {
    id: `delegate:${run.id}`,
    projectId: run.projectId,
    title: clipPacketLine(`Advance ${goal}`, 120),
    owner: assigneeForRun(run),
    ownerLabel: run.actorLabel,
    via: isMemberId(run.actorId) ? 'tuskel' : 'local',
    tag: 'goal-step',
    note: [
      'Team created this split from a goal packet.',
      `Goal: ${goal}`,
      `Owner: ${run.actorLabel}`,
      `Plan: ${withoutLeadIn(planLine, 'Plan:')}`,
      `Review: ${withoutLeadIn(reviewLine, 'Review:')}`,
      'Proof target: return validator result, risk, and next move.',
    ].join('\n'),
    reasonLine: `Delegate one proof-backed next step to ${run.actorLabel}.`,
  }
}

function assigneeForRun({ actorId, actorLabel }: TeamHubRun): string {
  const [kind] = actorId.split(':')
  return kind === 'member' || kind === 'feature'
    ? actorSlug(actorId) || humanizeSlug(actorLabel) || kind
    : 'nuvro'
}
