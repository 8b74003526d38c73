/** Every run is credited to one actor: a member, else a feature, else its project. */
import type { ProjectTeamMember, TaskProjectionTask } from '../../../types'
import { listOf } from '../../base/json/fields'
import { humanizeSlug, joinParts } from './shared/text'
import { taskMemberOwner } from './tasks/taskFacts'
import type { TeamHubActor, TeamHubInput, TeamHubMemberTraits, TeamHubRunInput } from './types'

/** Starts with every member of the projects in view: without runs they have a room, too. */
export function createActorRegistry(input: TeamHubInput) {
  const actors = new Map<string, TeamHubActor>()
  seedMemberActors()
  return { credit, list: () => [...actors.values()] }

  function credit(run: TeamHubRunInput, task?: TaskProjectionTask): TeamHubActor {
    const actor = resolveActor(run, task)
    actor.runIds.push(run.id)
    return actor
  }

  function seedMemberActors() {
    for (const [projectId, members] of Object.entries(input.teamByProject ?? {})) {
      if (!input.projects.some(project => project.id === projectId)) continue
      for (const { slug } of members) if (slug) memberActor(projectId, slug)
    }
  }

  function resolveActor({ projectId, context }: TeamHubRunInput, task?: TaskProjectionTask): TeamHubActor {
    const slug = context?.teamMember || taskMemberOwner(task)
    if (slug) return memberActor(projectId, slug)
    return context?.feature ? featureActor(projectId, context.feature) : projectActor(projectId)
  }

  function memberActor(projectId: string, slug: string) {
    return enter(`member:${projectId}:${slug}`, () => {
      const member = listOf(input.teamByProject?.[projectId]).find(member => member.slug === slug)
      return {
        kind: 'member',
        projectId,
        label: member?.name || humanizeSlug(slug),
        detail: memberDetail(member),
        ...memberTraits(member ?? {}),
        loopStatus: member?.loopStatus ?? null,
      }
    })
  }

  function featureActor(projectId: string, slug: string) {
    return enter(`feature:${projectId}:${slug}`, () => {
      const feature = listOf(input.featuresByProject?.[projectId]).find(feature => feature.slug === slug)
      const label = feature?.title || humanizeSlug(slug)
      return { kind: 'feature', projectId, label, detail: feature?.status || 'Feature' }
    })
  }

  function projectActor(projectId: string) {
    return enter(`project:${projectId}`, () => {
      const project = input.projects.find(project => project.id === projectId)
      return {
        kind: 'project',
        projectId,
        label: project?.name || 'Project',
        detail: project?.path || 'Project work',
      }
    })
  }

  function enter(id: string, describe: () => Omit<TeamHubActor, 'id' | 'runIds'>): TeamHubActor {
    if (!actors.has(id)) actors.set(id, { id, ...describe(), runIds: [] })
    return actors.get(id)!
  }
}

export function memberTraits(member: TeamHubMemberTraits) {
  const {
    source,
    engine,
    currentGoal,
    mission,
    canRead,
    canPlan,
    canExecute,
    canApprove,
    alwaysOn = null,
  } = member
  const traits = { source, engine, currentGoal, mission, canRead, canPlan, canExecute, canApprove, alwaysOn }
  return traits satisfies Record<keyof TeamHubMemberTraits, unknown>
}

/** The slug in a member's or a feature's id; empty for a project. */
export const actorSlug = (actorId: string): string => actorId.split(':').slice(2).join(':')

/** The slug as missions, steering and tasks are matched against it. */
export const lastIdPart = (actorId: string): string => actorId.slice(actorId.lastIndexOf(':') + 1)

export const isMemberId = (actorId: string): boolean => actorId.startsWith('member:')

function memberDetail(member?: ProjectTeamMember): string {
  if (!member) return 'Team member'
  const { role, description, loopStatus, source, fallbackReason } = member
  return joinParts([
    role || 'Team member',
    description !== role && description,
    loopStatus && `Loop ${loopStatus.state}: ${loopStatus.now}`,
    source === 'backend' && 'Backend member',
    source === 'local' && 'Local MEMBER.md',
    fallbackReason && `Backend unavailable: ${fallbackReason}`,
  ])
}
