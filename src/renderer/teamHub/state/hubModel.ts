/** The hub's model of the active project from what the window knows. */
import {
  buildTeamHubModel,
  type TeamHubGoalPacket,
  type TeamHubModel,
  type TeamHubRunInput,
} from '../../../lib/teamHub/model'
import type { Project } from '../../../types'
import type { TeamPanelState } from './teamPanel'

const HOME_PLAYER = 'home-player'

type Known = Pick<TeamPanelState, 'teamByProject' | 'taskProjectionByProject' | 'homeHiddenByProject'>

const noRuns: readonly TeamHubRunInput[] = []
const built = new WeakMap<typeof noRuns, { from: unknown[]; model: TeamHubModel }>()

/** The same object until its input changes, so a selector may call it. `runs` are those that the tasks don't show. */
export function hubModelOf(known: Known, project: Project, runs = noRuns): TeamHubModel {
  const team = known.teamByProject[project.id]
  const taskProjection = known.taskProjectionByProject[project.id]
  const isHomeHidden = known.homeHiddenByProject[project.id]
  const from = [project, team, taskProjection, isHomeHidden]
  const last = built.get(runs)
  if (last?.from.every((piece, index) => piece === from[index])) return last.model
  const teamByProject = {
    [project.id]: team?.filter(({ slug }) => !(isHomeHidden && slug === HOME_PLAYER)) ?? [],
  }
  const model = buildTeamHubModel({ projects: [project], teamByProject, taskProjection, runs })
  built.set(runs, { from, model })
  return model
}

/** A typed line's goal: the selected member's most urgent one, else the team's. Finished ones don't count. */
export const activeGoalPacket = (
  { goalPackets }: TeamHubModel,
  selectedActorId?: string,
): TeamHubGoalPacket | undefined =>
  goalPackets.find(
    ({ loopStage, ownerActorId }) =>
      loopStage !== 'done' && (!selectedActorId || ownerActorId === selectedActorId),
  )

export const actorLabel = ({ actors }: TeamHubModel, actorId: string): string =>
  actors.find(({ id }) => id === actorId)?.label ?? 'Team'

/** The tasks behind these runs. */
export const taskIdsOf = (runIds: readonly string[] = []): string[] =>
  runIds.filter(id => id.startsWith('task:')).map(id => id.slice('task:'.length))

/** The task behind the first of these runs that has one. */
export const taskIdOf = (runIds: readonly string[] = []): string | undefined => taskIdsOf(runIds)[0]
