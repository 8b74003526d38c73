/** Plain answers about a member: what it is for, what it works on, what it needs and what moves next. */
import type { SteeringProjection, TaskProjection } from '../../../../types'
import { listOf, textOf } from '../../../base/json/fields'
import { firstBy } from '../../../base/lists'
import { lastIdPart } from '../actors'
import { awaitsProof, hasPassed, isActive, needsJudgment, proofStrength } from '../runs/runFacts'
import { loopStageRank, proofRank, stateRank } from '../shared/ranks'
import { cleanMissionLine, clipPacketLine, goalCopyForCommand, withoutLeadIn } from '../shared/text'
import { formatLastMovedAt } from '../shared/time'
import { recordsIn } from '../tasks/taskFacts'
import {
  bestMemberTaskProof,
  memberTaskProofLine,
  memberTaskProofScore,
  type TeamHubMemberTaskProof,
} from '../tasks/taskProofs'
import type {
  TeamHubActor,
  TeamHubAttentionState,
  TeamHubLoopReadiness,
  TeamHubMemberPulse,
  TeamHubRun,
} from '../types'

interface PulseFacts {
  actor: TeamHubActor
  runs: TeamHubRun[]
  loopReadiness: TeamHubLoopReadiness
  attention: TeamHubAttentionState
  projection: TaskProjection | null
  taskProofs: TeamHubMemberTaskProof[]
}

/** The run that the lines are about; undefined without runs. */
type PrimaryRun = TeamHubRun | undefined

export function buildMemberPulse({
  actor,
  runs,
  loopReadiness,
  attention,
  projection,
  taskProofs,
}: PulseFacts): TeamHubMemberPulse {
  const run = primaryRunForRoom(runs)
  const goal = goalCopyForCommand(run?.goalLine ?? '')
  const needsUser = needsJudgment({ attention })
  return {
    missionLine:
      cleanMissionLine(memberMissionLine(actor, projection) || goal || actor.detail) ||
      'No mission attached yet.',
    workingOnLine: goal || run?.title || 'No active goal yet.',
    nowLine: run?.detail || run?.title || 'No active step yet.',
    needsLine: needsLineForRoom(runs, run, needsUser),
    authorityLine: authorityLineForRoom(actor, run, goal),
    lastMovedLine: lastMovedLineForRoom(run),
    roleLine: actor.detail,
    longTermGoalLine: goal || 'No long-term goal attached yet.',
    currentWorkLine: run?.title || 'No active task chat yet.',
    nextMoveLine: nextMoveForRoom(run, loopReadiness, needsUser),
    unlockLine: unlockLineForRoom(run, goal, needsUser),
    proofLine: proofLineForRoom(run, taskProofs),
    steeringLine: steeringLineForMember(actor, projection),
    needsUser,
  }
}

const primaryRunForRoom = (runs: TeamHubRun[]): PrimaryRun =>
  firstBy(
    runs,
    run => stateRank(run.state),
    run => proofRank(run.validation.state),
    run => loopStageRank(run.loopStage),
  )

function memberMissionLine({ id, label }: TeamHubActor, projection: TaskProjection | null): string {
  const slug = lastIdPart(id)
  return textOf(
    listOf(projection?.missions).find(mission => mission?.owner === slug || mission?.owner === label)
      ?.objective,
  )
}

function steeringLineForMember(actor: TeamHubActor, projection: TaskProjection | null): string {
  let newest: SteeringProjection | undefined
  for (const steering of recordsIn(projection?.steering)) {
    if (
      steeringApplies(steering, actor) &&
      (!newest || textOf(steering.created_at) > textOf(newest.created_at))
    )
      newest = steering
  }
  const memory = clipPacketLine(listOf(newest?.memory).find(Boolean) || newest?.raw, 110)
  return memory ? `Steering: ${memory}` : 'Steering: no active taste memory yet.'
}

const steeringApplies = ({ status, scope }: SteeringProjection, actor: TeamHubActor) =>
  (!status || status === 'active') &&
  (!scope?.project || scope.project === actor.projectId) &&
  (!scope?.member || scope.member === actor.label || actor.id.endsWith(`:${scope.member}`))

function nextMoveForRoom(run: PrimaryRun, readiness: TeamHubLoopReadiness, needsUser: boolean): string {
  if (needsUser) return 'Needs your call before the loop continues.'
  if (!run)
    return 'Start with one rough instruction: a goal, bug, correction, or "what should this member do first?"'
  if (awaitsProof(run) || isActive(run)) return `Finish ${clipPacketLine(run.title, 70)} and return proof.`
  if (hasPassed(run)) return 'Use the proof to choose the next move.'
  if (readiness.state === 'scheduled') return readiness.nextCheckLine
  if (readiness.state === 'ready') return `Run ${clipPacketLine(run.title, 70)} with a verifier.`
  return withoutLeadIn(run.filmRoom.nextMove, 'Next:')
}

function needsLineForRoom(runs: TeamHubRun[], primary: PrimaryRun, needsUser: boolean): string {
  if (!needsUser) return 'No decision waiting.'
  // The run with the failed proof may rank behind a quiet one, whose line would say that nothing is needed.
  const asking = primary && needsJudgment(primary) ? primary : runs.find(needsJudgment)
  return asking
    ? withoutLeadIn(asking.humanLine, 'Needs you:')
    : 'Your decision is needed before work continues.'
}

function authorityLineForRoom(actor: TeamHubActor, run: PrimaryRun, goal: string): string {
  if (run && run.coordination.state !== 'unassigned')
    return cleanMissionLine(goal || run.title || run.coordination.line)
  if (actor.source === 'backend') return 'Backend member lane.'
  if (actor.source === 'local') return 'Local MEMBER.md lane.'
  return actor.detail || 'Tasks you assign here.'
}

function lastMovedLineForRoom(run: PrimaryRun): string {
  if (!run) return 'No movement yet.'
  if (run.state === 'running') return 'Moving now.'
  return run.state === 'queued' ? 'Queued now.' : formatLastMovedAt(run.lastMovedAt)
}

function unlockLineForRoom(run: PrimaryRun, goal: string, needsUser: boolean): string {
  if (needsUser) return 'Unlocks: the next loop after judgment.'
  if (!run) return 'Unlocks: the first owned task chat.'
  if (hasPassed(run)) return 'Unlocks: reusable proof and the next task.'
  const subject = clipPacketLine(goal || run.title, 60)
  return isActive(run)
    ? `Unlocks: proof-ready progress on ${subject}.`
    : `Unlocks: a bounded proof target for ${subject}.`
}

function proofLineForRoom(run: PrimaryRun, taskProofs: TeamHubMemberTaskProof[]): string {
  const best = bestMemberTaskProof(taskProofs)
  if (best && (!run || memberTaskProofScore(best) >= proofStrength(run)))
    return `Proof status: ${memberTaskProofLine(best)}`
  if (!run) return 'Proof status: no task proof yet.'
  return `Proof status: ${run.validation.label} - ${clipPacketLine(run.validation.detail, 100)}`
}
