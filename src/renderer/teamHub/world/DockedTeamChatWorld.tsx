/** The place in the team chat where the world docks. The world's area brings the view. */
import { type ComponentType, useLayoutEffect, useRef } from 'react'
import type { Outcome, Project, ProjectTeamMember } from '../../../types'
import { deskThreadsOf } from '../../chat/desks'
import { usePlace, useWorkbench } from '../../frame'
import { teamPanelOf } from '../state/teamPanel'
import { openWorldTeammate, type WorldTeammate } from './openWorldTeammate'

export type WorldRequest =
  { kind: 'task'; id: string; title: string } | { kind: 'request'; text: string; origin?: RequestOrigin }

/** Where in the world a request was written, and the person's own words in it. */
type RequestOrigin = { kind: 'member' | 'feature'; key: string; member?: string; text: string }

export interface DockedWorldProps {
  projectId: string
  projectName: string
  /** Unsent words in this world, kept while closed. */
  draftCache: Map<string, string>
  activityReports: readonly (WorldTeammate & Pick<ProjectTeamMember, 'source'> & { present: boolean })[]
  onClose(): void
  onTravel?(projectId: string): void
  onOpenChat(member: WorldTeammate, isCurrent: () => boolean, request?: WorldRequest): Promise<Outcome>
}

/** What the person takes from the world into a teammate's chat. */
export interface WorldHandoff {
  id: string
  projectId: string
  path: string
  projectKind: Project['kind']
  session: string
  member: string
  thread: string
  kind: WorldRequest['kind']
  text: string
  origin?: RequestOrigin
}

interface DockProps
  extends Pick<DockedWorldProps, 'activityReports' | 'draftCache' | 'onClose' | 'onTravel'> {
  World: ComponentType<DockedWorldProps>
  project: Project
  /** Changes with who is signed in. */
  session: string
  onHandoff(handoff: WorldHandoff | null): void
}

let handoffCount = 0

export function DockedTeamChatWorld(props: DockProps) {
  const { id, path, kind } = props.project
  const isInView = usePlace(place => place.mainView === 'teamChat' && place.projectId === id)
  const target = JSON.stringify([id, path, kind, props.session])
  return path && isInView ? <TeamChatWorldPanel key={target} {...props} path={path} /> : null
}

/** Each target gets a new panel, so an opening under way is current only as long as this one is mounted. */
function TeamChatWorldPanel({
  World,
  project,
  session,
  draftCache,
  path,
  activityReports,
  onClose,
  onTravel,
  onHandoff,
}: DockProps & { path: string }) {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const isMounted = useRef(false)
  useLayoutEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])

  const openChat: DockedWorldProps['onOpenChat'] = async (member, isWorldCurrent, request) => {
    const isCurrent = () => isMounted.current && isWorldCurrent()
    let thread = ''
    const outcome = await openWorldTeammate(member, {
      isCurrent,
      readWorldRoster: () => workbench.bridge.worldLocalRoster(project.id),
      currentTeam: () => panel.state.getState().teamByProject[project.id] ?? [],
      async openMember(slug) {
        thread =
          (await deskThreadsOf(workbench).openMemberDeskThread(project.id, slug, {
            title: member.name,
            isCurrent,
          })) ?? ''
        if (thread) workbench.navigation.go({ memberSlug: slug, threadId: thread })
        return thread
      },
    })
    if (!outcome.ok) return outcome
    const address = {
      projectId: project.id,
      path,
      projectKind: project.kind,
      session,
      member: member.slug,
      thread,
    }
    onHandoff(request ? { id: String(++handoffCount), ...address, ...wordsOf(request) } : null)
    onClose()
    return outcome
  }

  return (
    <World
      projectId={project.id}
      projectName={project.name}
      draftCache={draftCache}
      activityReports={activityReports}
      onOpenChat={openChat}
      onClose={() => {
        onClose()
        void panel.reloadProjectTeam(project.id)
      }}
      onTravel={
        onTravel &&
        (projectId => {
          if (projectId === project.id) return
          onClose()
          onTravel(projectId)
        })
      }
    />
  )
}

const wordsOf = (request: WorldRequest) =>
  request.kind === 'task'
    ? { kind: request.kind, text: `Task: ${request.title}\nTask ID: ${request.id}` }
    : request
