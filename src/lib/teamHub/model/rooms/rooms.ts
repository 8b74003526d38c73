import type { TaskProjection } from '../../../../types'
import { count, groupBy, sortedBy, unique } from '../../../base/lists'
import { pluralize } from '../../../base/text/pluralize'
import { memberTraits } from '../actors'
import { coordinationForRuns } from '../runs/coordination'
import { attentionForRuns, hasPassed, isActive, needsJudgment } from '../runs/runFacts'
import { attentionRank } from '../shared/ranks'
import { indexTaskProofs, memberTaskProofs, type TeamHubMemberTaskProof } from '../tasks/taskProofs'
import type { TeamHubActor, TeamHubRoom, TeamHubRun } from '../types'
import { buildMemberPulse } from './pulse'
import { buildMemberPerformanceRating } from './rating'
import { buildLoopReadiness } from './readiness'

export function buildRooms(
  actors: TeamHubActor[],
  runs: TeamHubRun[],
  projection: TaskProjection | null,
): TeamHubRoom[] {
  const runsByActor = groupBy(runs, run => run.actorId)
  const proofs = indexTaskProofs(projection)
  const rooms = actors.map(actor =>
    buildRoom(actor, runsByActor.get(actor.id) ?? [], memberTaskProofs(actor, proofs), projection),
  )
  return sortedBy(rooms, room => attentionRank(room.attention))
}

function buildRoom(
  actor: TeamHubActor,
  runs: TeamHubRun[],
  taskProofs: TeamHubMemberTaskProof[],
  projection: TaskProjection | null,
): TeamHubRoom {
  const goalLines = unique(runs.map(run => run.goalLine))
  const attention = attentionForRuns(runs)
  const loopReadiness = buildLoopReadiness(runs)
  const coordination = coordinationForRuns(runs)
  const pulse = buildMemberPulse({ actor, runs, loopReadiness, attention, projection, taskProofs })
  return {
    ...actor,
    ...memberTraits(actor),
    id: `room:${actor.id}`,
    actorId: actor.id,
    loopStatus: actor.loopStatus ?? null,
    goalLines,
    loopStages: unique(runs.map(run => run.loopStage)),
    loopReadiness,
    coordination,
    attention,
    pulse,
    performance: buildMemberPerformanceRating({
      runs,
      goalLines,
      loopReadiness,
      coordination,
      attention,
      pulse,
      taskProofs,
    }),
    quickLine: `${actor.label}: ${roomStatus(runs)}. ${coordination.line}. ${loopReadiness.label}. ${goalLines[0] ?? 'No goal attached yet.'}`,
  }
}

function roomStatus(runs: TeamHubRun[]): string {
  if (runs.some(needsJudgment)) return `${pluralize(count(runs, needsJudgment), 'decision')} need you`
  if (runs.some(isActive)) return `${count(runs, isActive)} active`
  return runs.some(hasPassed) ? `${count(runs, hasPassed)} validated` : 'quiet'
}
