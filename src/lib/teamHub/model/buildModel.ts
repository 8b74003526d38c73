import { listOf } from '../../base/json/fields'
import { count, sortedBy } from '../../base/lists'
import { pluralize } from '../../base/text/pluralize'
import { createActorRegistry } from './actors'
import { buildTeamHubGmMode } from './gm/gmMode'
import { buildGoalPackets } from './goals/goalPackets'
import { buildLoopExecutions } from './goals/loopExecutions'
import { buildRooms } from './rooms/rooms'
import { latestTuskelEventByTask } from './runs/coordination'
import { runsFromTaskProjection } from './runs/projectionRuns'
import { resolveRun } from './runs/resolveRun'
import { hasFailed, hasPassed, isActive } from './runs/runFacts'
import { stateRank } from './shared/ranks'
import { modelNow } from './shared/time'
import { tasksById } from './tasks/taskFacts'
import type { TeamHubInput, TeamHubModel, TeamHubRun } from './types'

const QUICK_READ_RUNS = 5

/** Reads nothing but its input and keeps nothing: the same input, `now` included, gives the same model. */
export function buildTeamHubModel(input: TeamHubInput): TeamHubModel {
  const projection = input.taskProjection ?? null
  const tasks = tasksById(projection)
  const feedEvents = latestTuskelEventByTask(projection)
  const registry = createActorRegistry(input)

  const projectionRuns = runsFromTaskProjection(projection, input.projects[0]?.id ?? 'project', tasks)
  const runs = [...projectionRuns, ...listOf(input.runs)].map(run => {
    const task = run.taskId ? tasks.get(run.taskId) : undefined
    const feedEvent = run.taskId ? feedEvents.get(run.taskId) : undefined
    return resolveRun(run, { actor: registry.credit(run, task), task, feedEvent, projection })
  })

  const actors = registry.list()
  const now = modelNow(input.now)
  const goalPackets = buildGoalPackets(runs)
  const rooms = buildRooms(actors, runs, projection)
  const summary = summaryLine(actors.length, runs)
  const byUrgency = sortedBy(runs, run => stateRank(run.state))
  let gmMode: TeamHubModel['gmMode'] | undefined
  return {
    summary,
    quickRead: [summary, ...byUrgency.slice(0, QUICK_READ_RUNS).map(run => run.quickLine)],
    // Made on demand: it reads every task again, and the hub doesn't show it.
    get gmMode() {
      gmMode ??= buildTeamHubGmMode(input, rooms, runs)
      return gmMode
    },
    actors,
    rooms,
    goalPackets,
    loopExecutions: buildLoopExecutions(goalPackets, now),
    runs: byUrgency,
  }
}

function summaryLine(actorCount: number, runs: TeamHubRun[]): string {
  const actors = pluralize(actorCount, 'actor is', 'actors are')
  const needs = count(runs, run => run.state === 'needs' || hasFailed(run))
  return `${actors} working on long-term goals. ${count(runs, isActive)} active. ${needs} needs you. ${count(runs, hasPassed)} validated.`
}
